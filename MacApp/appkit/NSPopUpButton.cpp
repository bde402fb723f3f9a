#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QStyleOptionComboBox>

namespace Velmora {

NSPopUpButton::NSPopUpButton(QWidget* parent) : QComboBox(parent) {
    ConnectGuarded(this, &QComboBox::activated, this, [this] { Activated(); });
}

void NSPopUpButton::showPopup() {
    ResetListColors(*this);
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
