#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

/// The result of GetBatchesAsync.
struct BatchesToPull {
    /// The batches whose reviews and contributions the sync has to get. Contributions are the portal's records of
    /// assets.
    QList<QUuid> IDs = {};
    /// True if the sync has read all pages of the portal's list of batches that can contain changes.
    bool Complete = false;
};

/// Gets the portal's list of batches, and stores those that are new or have changed. It reads only as many pages as can
/// contain changes. With `fullSync` it reads all pages, and treats every batch as changed.
///
/// The returned batches are marked with NeedsPull. They stay marked until MarkPulled is called, so the next sync gets
/// them again if this one is interrupted.
Task<BatchesToPull> GetBatchesAsync(SyncRun run, QString integrationID, bool fullSync);

/// A batch whose contributions (the portal's records of assets) have been stored in the catalogue.
struct PulledBatch {
    QUuid ID;
    /// When the portal last changed the batch, as far as the program knew when it requested the contributions.
    /// MarkPulled uses this to notice a later change.
    std::optional<DateTime> KRTUpdatedAt;
    /// How many contributions the sync has skipped, because the catalogue has no asset for them in this batch. For
    /// example, somebody began an upload on the portal's web site and abandoned it.
    int SkippedCount = 0;
};

/// Removes the NeedsPull mark from a batch after its contributions and reviews have been stored. Keeps the mark if the
/// portal has reported another change since the contributions were requested.
void MarkPulled(const PulledBatch& pulled);
/// Makes the next sync get the assets of a batch again, even if the portal reports no change.
void MarkNeedsPull(const QUuid& batchID);

/// Gets `count` batches with consecutive numbers on the portal, beginning with `firstNumber`, and stores them. Skips
/// numbers that don't exist or belong to another user (status 404 or 403). After any other refusal, runs a whole sync
/// and then continues. This function is meant for diagnosis, and so far only tests use it. Despite its name, it chooses
/// no batch at random.
Task<QList<QUuid>> GetRandomBatchesAsync(SyncRun run, qint32 firstNumber, qint32 count);

} // namespace Velmora
