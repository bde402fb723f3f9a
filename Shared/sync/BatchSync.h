#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// The result of GetBatchesAsync.
struct BatchesToPull {
    /// The batches whose contributions and reviews the sync has to get.
    QList<QUuid> IDs = {};
    /// True if all pages that can contain changes were read.
    bool Complete = false;
};

/// Gets the portal's list of batches, and stores those that are new or have changed. It reads only as many pages as can
/// contain changes. With `fullSync` it reads all pages, and treats every batch as changed.
///
/// The returned batches are marked with NeedsPull. They stay marked until MarkPulled is called, so the next sync gets
/// them again if this one is interrupted.
Task<BatchesToPull> GetBatchesAsync(SyncRun run, QString integrationID, bool fullSync);

/// A batch whose contributions have been stored.
struct PulledBatch {
    QUuid ID;
    /// The time of the portal's latest change to the batch, as it was known when the contributions were requested.
    std::optional<DateTime> KRTUpdatedAt;
    /// How many contributions have no asset in this batch here. For example, somebody began an upload on the web site
    /// and abandoned it.
    int SkippedCount = 0;
};

/// Removes the NeedsPull mark from a batch after its contributions and reviews have been stored. Keeps the mark if the
/// portal has reported another change since the contributions were requested.
void MarkPulled(const PulledBatch& pulled);
/// Makes the next sync get the contributions of a batch, even if the portal reports no change.
void MarkNeedsPull(const QUuid& batchID);

/// Gets `count` batches by their numbers on the portal, and stores those that exist. If the portal refuses a request
/// with a status other than 403 or 404, a whole sync runs before the next request. It stands ready for diagnosis, but
/// nothing calls it yet.
Task<QList<QUuid>> GetRandomBatchesAsync(SyncRun run, qint32 firstNumber, qint32 count);

} // namespace Velmora
