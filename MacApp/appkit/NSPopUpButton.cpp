#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QScreen>
#include <QStyleOptionComboBox>

namespace Velmora {

NSPopUpButton::NSPopUpButton(QWidget* parent) : QComboBox(parent) {
    ConnectGuarded(this, &QComboBox::activated, this, [this] { Activated(); });
}

bool NSPopUpButton::IsForSearch(const QKeyEvent& key) const {
    const QString letter = key.text();
    return !letter.isEmpty() && letter.front().isPrint() && (key.key() != Qt::Key_Space || IsSearching());
}

void NSPopUpButton::Search(const QString& letter, int from) {
    if (!IsSearching()) {
        typed_.clear();
        beforeTyping_ = from;
    }
    typed_ += letter;
    lastLetter_.start();
    // The same letter again and again goes through all that begin with it. What is typed on is looked for from the
    // top, but for the first item, which mostly stands for none ("Choose…").
    const bool isOneLetter = typed_.count(letter, Qt::CaseInsensitive) == typed_.size();
    const int start = (isOneLetter ? from + 1 : 1) % std::max(count(), 1);
    const auto found = model()->match(model()->index(start, modelColumn()), Qt::DisplayRole,
                                      isOneLetter ? letter : typed_, 1, Qt::MatchStartsWith | Qt::MatchWrap);
    found_ = found.isEmpty() ? beforeTyping_ : found.front().row();
}

void NSPopUpButton::keyPressEvent(QKeyEvent* event) {
    // What stood there before the first letter was another record's, if the program shows the next one by now.
    if (found_ != currentIndex())
        lastLetter_.invalidate();
    if (!IsForSearch(*event))
        return QComboBox::keyPressEvent(event);
    Search(event->text(), currentIndex());
    if (found_ == currentIndex() && found_ == beforeTyping_)
        return;
    setCurrentIndex(found_);
    Q_EMIT activated(found_);
}

bool NSPopUpButton::eventFilter(QObject* list, QEvent* event) {
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) {
        TakeTyped();
        hidePopup();
        return QComboBox::event(event);
    }
    if (IsForSearch(key)) {
        Search(key.text(), found_);
        view()->setCurrentIndex(model()->index(found_, modelColumn()));
        return true;
    }
    const QModelIndex before = view()->currentIndex();
    list->event(event);
    if (view()->currentIndex() != before)
        found_ = view()->currentIndex().row();
    return true;
}

void NSPopUpButton::TakeTyped() {
    if (found_ == std::exchange(opened_, found_))
        return;
    setCurrentIndex(found_);
    Q_EMIT activated(found_);
}

void NSPopUpButton::showPopup() {
    lastLetter_.invalidate();
    found_ = opened_ = currentIndex();
    view()->installEventFilter(this);
    ResetListColors(*this);
    // Names that the button has to cut off can be read in full here.
    view()->setMinimumWidth(std::min(view()->sizeHintForColumn(0) + style()->pixelMetric(QStyle::PM_ScrollBarExtent),
                                     screen()->availableSize().width() / 2));
    QComboBox::showPopup();
}

void NSPopUpButton::hidePopup() {
    lastLetter_.invalidate();
    QComboBox::hidePopup();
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
