#pragma once

#include "sync/BatchSync.h"

namespace Velmora {

/// Brings the contributions of these batches into the catalogue. Edits that the portal doesn't have yet stay as they
/// are. Returns the batches that it got through.
Task<QList<PulledBatch>> GetAssetsAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
