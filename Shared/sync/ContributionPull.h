#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// Brings the contributions of these batches into the catalogue. Edits that the portal doesn't have yet stay as they
/// are. Returns the batches that it got through.
Task<QList<QUuid>> GetAssetsAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
