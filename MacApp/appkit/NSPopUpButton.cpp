#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QStyleOptionComboBox>

namespace Velmora {

NSPopUpButton::NSPopUpButton(QWidget* parent) : QComboBox(parent) {
    ConnectGuarded(this, &QComboBox::activated, this, [this] { Activated(); });
}

void NSPopUpButton::keyPressEvent(QKeyEvent* event) {
    const QString letter = event->text();
    const bool isSearching = lastLetter_.isValid() && lastLetter_.elapsed() < QApplication::keyboardInputInterval();
    if (letter.isEmpty() || !letter.front().isPrint() || (event->key() == Qt::Key_Space && !isSearching))
        return QComboBox::keyPressEvent(event);
    typed_ = isSearching ? typed_ + letter : letter;
    lastLetter_.start();
    // The same letter again and again goes through all that begin with it. What is typed on is looked for from the
    // top, but for the first item, which mostly stands for none ("Choose…").
    const bool isOneLetter = typed_.count(letter, Qt::CaseInsensitive) == typed_.size();
    const int start = (isOneLetter ? currentIndex() + 1 : 1) % std::max(count(), 1);
    const auto found = model()->match(model()->index(start, modelColumn()), Qt::DisplayRole,
                                      isOneLetter ? letter : typed_, 1, Qt::MatchStartsWith | Qt::MatchWrap);
    if (found.isEmpty() || found.front().row() == currentIndex())
        return;
    setCurrentIndex(found.front().row());
    Q_EMIT activated(currentIndex());
}

void NSPopUpButton::showPopup() {
    lastLetter_.invalidate();
    ResetListColors(*this);
    // Names that the button has to cut off can be read in full here.
    view()->setMinimumWidth(std::min(view()->sizeHintForColumn(0) + style()->pixelMetric(QStyle::PM_ScrollBarExtent),
                                     screen()->availableSize().width() / 2));
    QComboBox::showPopup();
}

void NSPopUpButton::ResetListColors(const QComboBox& field) {
    QPalette usual = QApplication::palette();
    // All of them count, or the list would take them from the field.
    usual.setResolveMask(~QPalette::ResolveMask(0));
    field.view()->setPalette(usual);
}

void NSPopUpButton::initStyleOption(QStyleOptionComboBox* option) const {
    QComboBox::initStyleOption(option);
    if (placeholderText().isEmpty())
        return;
    option->currentText = placeholderText();
    option->palette.setBrush(QPalette::ButtonText, option->palette.placeholderText());
}

} // namespace Velmora
