#pragma once

#include <QString>

namespace Velmora {

/// Makes a screen reader say a text that appears away from the keyboard focus, such as the result of a sync.
void AnnounceToScreenReader(const QString& text);

/// Announces a text that may change several times in a second, such as the title when the user goes from asset to
/// asset. Only the latest text is announced. Otherwise screen readers would read them all, one after the other.
void AnnounceLatestToScreenReader(const QString& text);

} // namespace Velmora
