#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// Reports to our backend which releases the portal has in these batches. Releases are signed documents that allow the
/// use of an asset. Skips batches that are not under review, and those whose assets have no releases.
Task<> LogBatchReleasesAsync(SyncRun run, QList<QUuid> batchIDs);

/// Adds the releases of these batches that the catalogue lacks, and downloads missing pictures. It recognizes a release
/// by the name of its file. So far, only tests use this function.
Task<bool> GetReleasesAsync(SyncRun run, QList<QUuid> batchIDs);

} // namespace Velmora
