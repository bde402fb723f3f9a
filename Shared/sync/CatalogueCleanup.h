#pragma once

#include "base/Task.h"

// Corrections of the catalogue that Macro_Sync makes. Both functions throw if they fail.

namespace Velmora {

/// Merges two assets that have the same master ID or, with `byLumbreID`, the same Lumbre ID. The older one is kept, or
/// the one with unsent edits. Of three such assets, the first and the last are merged, and the next sync merges the
/// third.
Task<> DedupAssets(bool byLumbreID);

/// Clears the marks that say on which sites assets are published. The next import of the portfolio sets them again.
/// Also clears the nominations of assets whose review is over.
Task<> ResetNominationsAndPubStates();

} // namespace Velmora
