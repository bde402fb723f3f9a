#include "appkit/NSButton.h"

#include "appkit/Guard.h"
#include "appkit/ReturnKey.h"

#include <QDynamicPropertyChangeEvent>

namespace Velmora {

NSButton::NSButton(QWidget* parent) : QPushButton(parent) {
    // Without this, Qt would make each focused button of a dialog the default button, which has the accent colour.
    setAutoDefault(false);
    ConnectCatchingExceptions(this, &QPushButton::clicked, this, [this] { Activated(); });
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
    // If clicks don't focus this button, an earlier Tab may still have done so. Take the focus away, or the next Return
    // would press the button again. That could cancel what this click starts.
    if (!(focusPolicy() & Qt::ClickFocus))
        clearFocus();
    QPushButton::mousePressEvent(event);
}

void NSButton::mouseDoubleClickEvent(QMouseEvent* event) {
    if (!property("startsAndCancels").toBool())
        QPushButton::mouseDoubleClickEvent(event);
}

} // namespace Velmora
