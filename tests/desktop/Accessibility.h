#pragma once

#include <QAccessible>
#include <QStringList>
#include <QWidget>

namespace Velmora {

/// What a screen reader says of the part of a control that has the focus, such as "beach, checked".
inline QString GetSpokenText(QWidget& control) {
    const auto* part = QAccessible::queryAccessibleInterface(&control)->focusChild();
    if (!part)
        return {};
    const QAccessible::State state = part->state();
    QStringList words(part->text(QAccessible::Name));
    if (state.checkable)
        words << (state.checkStateMixed ? "partially checked" : state.checked ? "checked" : "not checked");
    return words.join(", ");
}

} // namespace Velmora
