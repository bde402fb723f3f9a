#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"

#include <QStyleOptionComboBox>

namespace Velmora {

NSPopUpButton::NSPopUpButton(QWidget* parent) : QComboBox(parent) {
    ConnectGuarded(this, &QComboBox::activated, this, [this] { Activated(); });
}

void NSPopUpButton::initStyleOption(QStyleOptionComboBox* option) const {
    QComboBox::initStyleOption(option);
    if (placeholderText().isEmpty())
        return;
    option->currentText = placeholderText();
    option->palette.setBrush(QPalette::ButtonText, option->palette.placeholderText());
}

} // namespace Velmora
