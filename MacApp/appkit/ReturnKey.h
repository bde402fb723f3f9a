#pragma once

#include <QKeyEvent>

namespace Velmora {

/// True for the Return key and for Enter on the number pad.
inline bool IsReturn(const QKeyEvent& event) {
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

} // namespace Velmora
