#pragma once

#include "sync/SyncRun.h"

#include <QUuid>

namespace Velmora {

struct BatchesToPull {
    /// The batches whose contributions and reviews are to be fetched, in the portal's order.
    QList<QUuid> IDs = {};
    /// Whether all pages were read that had to be.
    bool Complete = false;
};

/// Stores the portal's batches that are new or changed, reading no more pages than it must. With `fullSync` all count
/// as changed. Those that it names stay due, whatever becomes of this run, until MarkPulled hears of them.
Task<BatchesToPull> GetBatchesAsync(SyncRun run, QString integrationID, bool fullSync);

/// A batch whose contributions have come.
struct PulledBatch {
    QUuid ID;
    /// The latest change on the portal that was known when they were asked for.
    std::optional<DateTime> KRTUpdatedAt;
    /// Contributions of which no asset was made in the batch.
    int SkippedCount = 0;
};

/// The batch's reviews have come too. It stays due if the portal has told of another change meanwhile.
void MarkPulled(const PulledBatch& pulled);
/// The next sync gets its assets, even if the portal tells of no change.
void MarkNeedsPull(const QUuid& batchID);

/// Looks for batches by their numbers on the portal, and stores those that there are. When the portal is in trouble, a
/// whole sync comes between two numbers. It stands ready for diagnosis.
Task<QList<QUuid>> GetRandomBatchesAsync(SyncRun run, qint32 firstNumber, qint32 count);

} // namespace Velmora
