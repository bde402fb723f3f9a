#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// Gets the reviews of these batches from the portal. Stores them, with the reasons why assets were rejected or sent
/// back. It never deletes a review. Returns the batches whose reviews have been stored. Macro_Sync calls this after
/// GetAssetsAsync.
Task<QSet<QUuid>> GetReviewsAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
