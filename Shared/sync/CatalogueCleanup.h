#pragma once

#include "base/Task.h"

// Corrections of the catalogue that Macro_Sync makes. Both functions throw if they fail.

namespace Velmora {

/// Merges assets that the catalogue has twice. They have the same master ID (the agency's ID) or, with `byLumbreID`,
/// the same ID on the site Lumbre. Keeps the older asset, or the one with unsent edits. If both have unsent edits,
/// neither changes. If the catalogue has an asset three times, the next sync merges the third one.
Task<> DedupAssets(bool byLumbreID);

/// Clears the marks that say on which sites assets are published. The next import of the portfolio sets them again.
/// Also clears an asset's nomination for the collection Tallisk Plus if its review is over.
Task<> ResetNominationsAndPubStates();

} // namespace Velmora
