#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"

namespace Velmora {

NSPopUpButton::NSPopUpButton(QWidget* parent) : QComboBox(parent) {
    ConnectGuarded(this, &QComboBox::activated, this, [this] { Activated(); });
}

} // namespace Velmora
