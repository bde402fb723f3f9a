#include "appkit/NSButton.h"

#include "appkit/Guard.h"
#include "appkit/ReturnKey.h"

#include <QDynamicPropertyChangeEvent>

namespace Velmora {

NSButton::NSButton(QWidget* parent) : QPushButton(parent) {
    // Otherwise the accent colour of a dialog's default button would move with the focus.
    setAutoDefault(false);
    ConnectGuarded(this, &QPushButton::clicked, this, [this] { Activated(); });
}

bool NSButton::event(QEvent* event) {
    if (event->type() == QEvent::DynamicPropertyChange
        && static_cast<QDynamicPropertyChangeEvent*>(event)->propertyName() == "startsAndCancels")
        setFocusPolicy(property("startsAndCancels").toBool() ? Qt::TabFocus : Qt::StrongFocus);
    return QPushButton::event(event);
}

void NSButton::keyPressEvent(QKeyEvent* event) {
    if (IsReturn(*event))
        click();
    else
        QPushButton::keyPressEvent(event);
}

void NSButton::mousePressEvent(QMouseEvent* event) {
    // The focus may have come here by Tab before.
    if (!(focusPolicy() & Qt::ClickFocus))
        clearFocus();
    QPushButton::mousePressEvent(event);
}

void NSButton::mouseDoubleClickEvent(QMouseEvent* event) {
    if (!property("startsAndCancels").toBool())
        QPushButton::mouseDoubleClickEvent(event);
}

} // namespace Velmora
