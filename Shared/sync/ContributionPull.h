#pragma once

#include "sync/BatchSync.h"

namespace Velmora {

/// Gets the contributions of these batches, and creates or updates their assets. A contribution is the portal's record
/// of an uploaded asset. Macro_Sync calls this after GetBatchesAsync.
///
/// It does this for each contribution:
///
/// 1. Find its asset by the IDs that the portal, the site Lumbre and the agency have given it.
/// 2. Skip an asset that is in the upload queue, or that has changed in the catalogue since the request.
/// 3. Merge the portal's values into the asset. Edits that the portal doesn't have yet are kept.
///
/// Returns the batches that are up to date now. The next sync gets the others again, for example because the user
/// edited an asset during the request.
Task<QList<PulledBatch>> GetAssetsAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
