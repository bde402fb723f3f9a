#pragma once

#include <QString>

namespace Velmora {

/// Lets a screen reader say a text that stands nowhere near the keyboard focus.
void AnnounceToScreenReader(const QString& text);

} // namespace Velmora
