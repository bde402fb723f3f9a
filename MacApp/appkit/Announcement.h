#pragma once

#include <QString>

namespace Velmora {

/// Makes a screen reader say a text that appears away from the keyboard focus, such as the result of a sync.
void AnnounceToScreenReader(const QString& text);

/// Announces a text that changes with each key press, such as the title of the next asset. If the user presses the key
/// quickly, drops the earlier texts. Screen readers would read them all, one after the other.
void AnnounceLatestToScreenReader(const QString& text);

} // namespace Velmora
