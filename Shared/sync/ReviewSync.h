#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// Stores the reviews of these batches with their reasons, and deletes none. It ends at the first failure. Returns the
/// batches that it got through.
Task<QSet<QUuid>> GetReviewsAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
