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
    const bool isSearching = lastLetter_.isValid() && lastLetter_.elapsed() < QApplication::keyboardInputInterval();
    if (event->key() == Qt::Key_Space && isSearching) {
        lastLetter_.start();
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_unknown, event->modifiers(), event->text());
        QComboBox::keyPressEvent(&letter);
        return;
    }
    if (event->key() != Qt::Key_Space && !event->text().isEmpty() && event->text().front().isPrint())
        lastLetter_.start();
    QComboBox::keyPressEvent(event);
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
