#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// Stores the reviews of these batches with the reasons that they give now, and deletes no review. Returns the batches
/// that it got through.
Task<QSet<QUuid>> GetReviewsAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
