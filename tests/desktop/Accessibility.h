#pragma once

#include <QAccessible>
#include <QStringList>
#include <QWidget>

namespace Velmora {

/// Returns what a screen reader says about the focused part of a control, such as "beach, checked".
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
