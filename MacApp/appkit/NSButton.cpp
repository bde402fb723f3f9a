#include "appkit/NSButton.h"

#include "appkit/Guard.h"

namespace Velmora {

NSButton::NSButton(QWidget* parent) : QPushButton(parent) {
    ConnectGuarded(this, &QPushButton::clicked, this, [this] { Activated(); });
}

void NSButton::mouseDoubleClickEvent(QMouseEvent* event) {
    if (!property("startsAndCancels").toBool())
        QPushButton::mouseDoubleClickEvent(event);
}

} // namespace Velmora
