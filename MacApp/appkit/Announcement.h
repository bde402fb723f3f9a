#pragma once

#include <QString>

namespace Velmora {

/// Makes a screen reader say a text that appears away from the keyboard focus, such as the result of a sync.
void AnnounceToScreenReader(const QString& text);

} // namespace Velmora
