#include "sync/BatchSync.h"

#include "catalogue/Asset.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "settings/Admin.h"
#include "submission/BatchChanges.h"
#include "submission/Batches.h"
#include "sync/Macro_Sync.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

/// Changes fields that the user never sees: the change is saved, but no list is updated.
void ChangeQuietly(Batch& batch, const std::function<void(BatchFields&)>& edit) {
    const Batch before(batch);
    batch.Change(edit);
    if (batch.Data() != before.Data())
        Dbs::Batches().NotifyChanged();
}

void SetNeedsPull(Batch& batch) {
    ChangeQuietly(batch, [](BatchFields& f) { f.Flags |= BatchFields::NeedsPullFlag; });
}

bool ExistsOnPortal(const std::shared_ptr<Batch>& batch) {
    return batch->IsOnKRT() && !batch->IsGoneFromKRT();
}

/// Returns a copy of the stored batch, or a new batch, with the values of the portal's message.
std::shared_ptr<Batch> BuildUpdatedBatch(const KRT_SubmissionBatch& message) {
    if (message.id.isEmpty())
        throw APIParseException(nullptr);
    const auto stored = Dbs::Batches().GetForKRTID(message.id);
    const auto batch = stored ? std::make_shared<Batch>(*stored) : std::make_shared<Batch>();
    ReadFromKRT(*batch, message);
    return batch;
}

bool AwaitsReview(const Batch& batch) {
    return std::ranges::any_of(batch.Assets(), [](const auto& asset) {
        // Include the status Unknown: the agency may still review an asset whose status this program doesn't know.
        return asset->SubmissionInDoubt()
               || IsOneOf(asset->Status(), {AssetStatus::Submitted, AssetStatus::Resubmitted, AssetStatus::Unknown});
    });
}

/// Stores the batches that have changed on the portal. IDs() lists the batches whose contributions the sync has to get.
class BatchCollector {
public:
    BatchCollector(SyncRun run, bool fullSync) : run_(std::move(run)), fullSync_(fullSync) {}

    /// Stores the changed batches of one page of the portal's list. Returns true if the next page may contain changes
    /// too.
    bool StoreChanged(const KRT_SubmissionBatches& page, int pageNumber) {
        // An answer without `meta` is not a list of batches, so don't treat it like an empty list.
        if (!page.meta)
            throw APIParseException(nullptr);
        bool isLastChanged = false;
        for (const KRT_SubmissionBatch& message : page.items) {
            lastUpdatedAt_ = message.UpdatedAt();
            isLastChanged = StoreChanged(message);
        }
        if (page.items.empty() || page.meta->total_items <= pageNumber * PortalProtocol::BatchPageSize)
            return false;
        const auto lastSync = Dbs::Admin().Data().LastSyncOn;
        // The portal lists the most recently changed batches first. So if the last batch of this page changed long ago,
        // the next pages contain only older changes.
        const bool isRecent =
            !lastSync || (lastUpdatedAt_ && *lastUpdatedAt_ > std::min(*lastSync, DateTime::UtcNow().AddDays(-100)));
        return fullSync_ || isLastChanged || isRecent
               || page.meta->total_items > std::ranges::count_if(Dbs::Batches(), ExistsOnPortal);
    }

    bool HasSeen(const Batch& batch) const { return seenKRTIDs_.contains(batch.KRTID()); }

    void AddIncomplete(Batch& batch) {
        if (Add(batch))
            Log(batch, Phrase::UpdatedBatch, Env::rsc(Phrase::OK));
    }

    /// Marks a batch that the portal no longer has. The sync ignores it until the portal lists it again.
    void MarkGone(Batch& batch) {
        ChangeQuietly(batch, [](BatchFields& f) { f.Flags |= BatchFields::GoneFromKRTFlag; });
        Log(batch, Phrase::UpdatedBatch, Env::rsc(Phrase::BatchGoneFromPortal));
    }

    const QList<QUuid>& IDs() const { return ids_; }

    int CountLogged() const { return logCount_; }

private:
    /// Stores the batch and adds it to IDs() if it is new or has changed, or if this is a full sync. Also adds an
    /// unchanged batch to IDs() if one of its assets still awaits a review. Returns true if the batch is new or has
    /// changed.
    bool StoreChanged(const KRT_SubmissionBatch& message) {
        seenKRTIDs_.insert(message.id);
        const auto stored = Dbs::Batches().GetForKRTID(message.id);
        BatchChanges changes(stored);
        const auto batch = BuildUpdatedBatch(message);
        const bool changed = changes.SetNewAndHasChanged(*batch);
        if (changed || fullSync_) {
            run_.ShowAction(Env::rsc(Phrase::GettingBatch, batch->KRTID(), batch->Name()));
            if (fullSync_)
                Log(*batch, Phrase::FullyUpdatedBatch, Env::rsc(Phrase::OK));
            else
                Log(*batch, Phrase::UpdatedBatch, changes.WhatHasChanged());
            Add(*Dbs::Batches().AddOrUpdate(batch));
        } else if (AwaitsReview(*stored))
            Add(*stored);
        return changed;
    }

    /// Adds the batch to IDs(). Returns false if it was there already.
    bool Add(Batch& stored) {
        SetNeedsPull(stored);
        if (addedIDs_.contains(stored.ID()))
            return false;
        addedIDs_.insert(stored.ID());
        ids_ << stored.ID();
        return true;
    }

    void Log(const Batch& batch, Phrase action, const QString& result) {
        LogSyncResult(Env::rsc(action, batch.KRTID(), batch.Name()), result, batch.Name());
        ++logCount_;
    }

    const SyncRun run_;
    const bool fullSync_;
    QList<QUuid> ids_;
    QSet<QUuid> addedIDs_;
    /// The portal's IDs of all batches that the sync has read from the portal's list.
    QSet<QString> seenKRTIDs_;
    int logCount_ = 0;
    std::optional<DateTime> lastUpdatedAt_;
};

/// Adds batches to the collector that haven't changed on the portal, but that the sync has to get anyway: the catalogue
/// lacks some of their assets, or they are still marked with NeedsPull, for example because the last sync was
/// interrupted. If the sync hasn't seen a batch in the portal's list, this function first asks the portal whether the
/// batch still exists.
Task<> AddIncompleteAsync(BatchCollector* collector, std::stop_token stop) {
    for (const auto& batch : Dbs::Batches().AsList()) {
        if (!batch->IsStored() || !ExistsOnPortal(batch)
            || !(batch->NeedsPull() || batch->HasContributionsWithoutAsset()))
            continue;
        StepEntry batchEntry(Env::rsc(Phrase::GettingBatchDetails, batch->KRTID(), batch->Name()), batch->Name());
        try {
            if (!collector->HasSeen(*batch))
                co_await KRTCmd::GetSubmissionBatchAsync(batch->KRTID(), stop);
            collector->AddIncomplete(*batch);
        } catch (...) {
            if (IsNotFound(std::current_exception()))
                collector->MarkGone(*batch);
            else
                batchEntry.LogFailure(AppEvent::SyncBatchFailed);
            ThrowIfStopped(stop);
        }
    }
}

} // namespace

Task<BatchesToPull> GetBatchesAsync(SyncRun run, QString integrationID, bool fullSync) {
    StepEntry entry(Phrase::GettingBatches);
    run.ShowAction(Env::rsc(Phrase::GettingBatchList));
    BatchCollector collector(run, fullSync);
    bool complete = false;
    try {
        int pageNumber = 0;
        for (bool hasMorePages = true; hasMorePages;) {
            const auto page = co_await KRTCmd::GetSubmissionBatchesAsync(++pageNumber, integrationID, run.Token);
            hasMorePages = collector.StoreChanged(page, pageNumber);
        }
        co_await AddIncompleteAsync(&collector, run.Token);
        complete = entry.LogSuccess(Env::rsc(Phrase::UpdatedDetail, collector.CountLogged()));
    } catch (...) {
        run.ShowFailure();
        entry.LogFailure(AppEvent::SyncBatchesFailed);
    }
    co_return {collector.IDs(), complete};
}

void MarkPulled(const PulledBatch& pulled) {
    const auto batch = Dbs::Batches()[pulled.ID];
    if (!batch || batch->Data().KRTUpdatedAt != pulled.KRTUpdatedAt)
        return;
    ChangeQuietly(*batch, [&](BatchFields& f) {
        f.Flags &= ~BatchFields::NeedsPullFlag;
        f.LeftAloneCount = pulled.SkippedCount;
    });
}

void MarkNeedsPull(const QUuid& batchID) {
    if (const auto batch = Dbs::Batches()[batchID])
        SetNeedsPull(*batch);
}

Task<QList<QUuid>> GetRandomBatchesAsync(SyncRun run, qint32 firstNumber, qint32 count) {
    QList<QUuid> batchIDs;
    run.ShowAction(Env::rsc(Phrase::GettingBatchList));
    for (qint64 number = firstNumber; number < qint64(firstNumber) + count && !run.Cancelled(); ++number) {
        std::optional<int> httpStatus;
        try {
            const auto batch =
                BuildUpdatedBatch(co_await KRTCmd::GetSubmissionBatchAsync(QString::number(number), run.Token));
            run.ShowAction(Env::rsc(Phrase::GettingBatchDetails, batch->KRTID(), batch->Name()));
            const auto stored = Dbs::Batches().AddOrUpdate(batch);
            SetNeedsPull(*stored);
            batchIDs << stored->ID();
        } catch (const APIHttpException& e) {
            httpStatus = e.Status();
            if (!httpStatus) {
                Env::Platform().Log(e.Message());
                break;
            }
        } catch (const std::exception&) {
            Env::Platform().Log(GetMessage(std::current_exception()));
        }
        if (httpStatus && httpStatus != 403 && httpStatus != 404)
            co_await Macros::Sync().StartAsync();
    }
    co_return batchIDs;
}

} // namespace Velmora
