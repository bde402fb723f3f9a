#pragma once

#include "base/Task.h"

// What a sync sets right before it asks the agency. Both throw what goes wrong.

namespace Velmora {

/// Folds two assets with the same master ID, or the same number on the second brand's site, into the older one,
/// or into the one with unsent edits. Of three, the first and the last are taken; the next sync finds the third.
Task<> DedupAssets(bool byLumbreID);

/// Forgets where assets are published, and the nominations of those that are past their review.
Task<> ResetNominationsAndPubStates();

} // namespace Velmora
