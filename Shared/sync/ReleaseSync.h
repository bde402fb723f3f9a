#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// Tells the product's backend what the portal knows of the releases of those batches that are under review.
Task<> LogBatchReleasesAsync(SyncRun run, QList<QUuid> batchIDs);

/// Adds the releases of these batches that the catalogue lacks, and asks for the pictures that are missing. A release
/// is known again by the name of its file. It stands ready, but no sync asks for it.
Task<bool> GetReleasesAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
