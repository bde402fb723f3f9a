#pragma once

#include <QString>

namespace Velmora {

/// A text for a button, menu, tab or box, where Qt would take a single `&` for a key.
inline QString ControlText(QString text) {
    return text.replace('&', QStringLiteral("&&"));
}

} // namespace Velmora
