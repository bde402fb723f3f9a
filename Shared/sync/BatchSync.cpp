#include "sync/BatchSync.h"

#include "catalogue/Asset.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "portal/PortalWire.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "settings/Admin.h"
#include "submission/BatchChanges.h"
#include "submission/Batches.h"
#include "sync/Macro_Sync.h"
#include "upload/Attempts.h"

namespace Velmora {

namespace {

/// For what is stored, and nothing that anybody is shown.
void ChangeQuietly(Batch& batch, const std::function<void(BatchFields&)>& edit) {
    const Batch before(batch);
    batch.Change(edit);
    if (batch.Data() != before.Data())
        Dbs::Batches().NotifyChanged();
}

void SetPullDue(Batch& batch) {
    ChangeQuietly(batch, [](BatchFields& f) { f.Flags |= BatchFields::PullDueFlag; });
}

bool IsListed(const std::shared_ptr<Batch>& batch) {
    return batch->IsOnKRT() && !batch->IsGoneFromKRT();
}

/// The copy of the catalogue's batch, or a new one, with the portal's values.
std::shared_ptr<Batch> Candidate(const KRT_SubmissionBatch& message) {
    if (message.id.isEmpty())
        throw APIParseException(nullptr);
    const auto stored = Dbs::Batches().GetForKRTID(message.id);
    const auto batch = stored ? std::make_shared<Batch>(*stored) : std::make_shared<Batch>();
    ReadFromKRT(*batch, message);
    return batch;
}

bool AwaitsReview(const Batch& batch) {
    return std::ranges::any_of(batch.Assets(), [](const auto& asset) {
        // One in a state that isn't known here may get another too.
        return asset->SubmissionInDoubt()
               || IsOneOf(asset->Status(), {AssetStatus::Submitted, AssetStatus::Resubmitted, AssetStatus::Unknown});
    });
}

class BatchList {
public:
    BatchList(SyncRun run, bool fullSync) : run_(std::move(run)), fullSync_(fullSync) {}

    /// Whether the page behind it is needed.
    bool Take(const KRT_SubmissionBatches& page, int number) {
        // An empty answer must not pass for an account without batches.
        if (!page.meta)
            throw APIParseException(nullptr);
        bool lastChanged = false;
        for (const KRT_SubmissionBatch& message : page.items) {
            lastChange_ = message.UpdatedAt();
            lastChanged = Take(message);
        }
        if (page.items.empty() || page.meta->total_items <= number * PortalWire::BatchPageSize)
            return false;
        const auto lastSync = Dbs::Admin().Data().LastSyncOn;
        const bool isRecent =
            !lastSync || (lastChange_ && *lastChange_ > std::min(*lastSync, DateTime::UtcNow().AddDays(-100)));
        return fullSync_ || lastChanged || isRecent
               || page.meta->total_items > std::ranges::count_if(Dbs::Batches(), IsListed);
    }

    bool HasMet(const Batch& batch) const { return met_.contains(batch.KRTID()); }

    void AddIncomplete(Batch& batch) {
        if (Add(batch))
            Log(batch, Phrase::UpdatedBatch, Env::rsc(Phrase::OK));
    }

    /// Nobody asks for it again until the portal lists it.
    void AddLost(Batch& batch) {
        ChangeQuietly(batch, [](BatchFields& f) { f.Flags |= BatchFields::GoneFlag; });
        Log(batch, Phrase::UpdatedBatch, Env::rsc(Phrase::BatchGoneFromPortal));
    }

    const QList<QUuid>& IDs() const { return ids_; }

    int CountLogged() const { return logged_; }

private:
    /// Whether it changed.
    bool Take(const KRT_SubmissionBatch& message) {
        met_.insert(message.id);
        const auto stored = Dbs::Batches().GetForKRTID(message.id);
        BatchChanges changes(stored);
        const auto batch = Candidate(message);
        const bool changed = changes.SetNewAndHasChanged(*batch);
        if (changed || fullSync_) {
            run_.Doing(Env::rsc(Phrase::GettingBatch, batch->KRTID(), batch->Name()));
            if (fullSync_)
                Log(*batch, Phrase::FullyUpdatedBatch, Env::rsc(Phrase::OK));
            else
                Log(*batch, Phrase::UpdatedBatch, changes.WhatHasChanged());
            Add(*Dbs::Batches().AddOrUpdate(batch));
        } else if (AwaitsReview(*stored))
            Add(*stored);
        return changed;
    }

    /// False when it is listed already.
    bool Add(Batch& stored) {
        SetPullDue(stored);
        if (listed_.contains(stored.ID()))
            return false;
        listed_.insert(stored.ID());
        ids_ << stored.ID();
        return true;
    }

    void Log(const Batch& batch, Phrase action, const QString& result) {
        LogSynced(Env::rsc(action, batch.KRTID(), batch.Name()), result, batch.Name());
        ++logged_;
    }

    const SyncRun run_;
    const bool fullSync_;
    QList<QUuid> ids_;
    QSet<QUuid> listed_;
    /// By their IDs on the portal.
    QSet<QString> met_;
    int logged_ = 0;
    std::optional<DateTime> lastChange_;
};

/// Those that lack assets, or that an earlier run did not get through. Some may stand on pages that weren't read, and
/// what the portal doesn't tell of one now it is asked for again the next time.
Task<> AddIncompleteAsync(BatchList* list, std::stop_token stop) {
    for (const auto& batch : Dbs::Batches().AsList()) {
        if (!batch->IsStored() || !IsListed(batch) || !(batch->PullDue() || batch->LacksAssets()))
            continue;
        StepEntry own(Env::rsc(Phrase::GettingBatchDetails, batch->KRTID(), batch->Name()), batch->Name());
        try {
            if (!list->HasMet(*batch))
                co_await KRTCmd::GetSubmissionBatchAsync(batch->KRTID(), stop);
            list->AddIncomplete(*batch);
        } catch (...) {
            if (IsNotFound(std::current_exception()))
                list->AddLost(*batch);
            else
                own.Failed(AppEvent::SyncBatchFailed);
            ThrowIfStopped(stop);
        }
    }
}

} // namespace

Task<SyncBatches> GetBatchesAsync(SyncRun run, QString integrationID, bool fullSync) {
    StepEntry entry(Phrase::GettingBatches);
    run.Doing(Env::rsc(Phrase::GettingBatchList));
    BatchList list(run, fullSync);
    bool complete = false;
    try {
        int page = 0;
        for (bool more = true; more;) {
            const auto answer = co_await KRTCmd::GetSubmissionBatchesAsync(++page, integrationID, run.Token);
            more = list.Take(answer, page);
        }
        co_await AddIncompleteAsync(&list, run.Token);
        complete = entry.Succeeded(Env::rsc(Phrase::UpdatedDetail, list.CountLogged()));
    } catch (...) {
        run.ShowFailure();
        entry.Failed(AppEvent::SyncBatchesFailed);
    }
    co_return {list.IDs(), complete};
}

void MarkPulled(const PulledBatch& pulled) {
    const auto batch = Dbs::Batches()[pulled.ID];
    if (!batch || batch->Data().KRTUpdatedAt != pulled.KRTUpdatedAt)
        return;
    ChangeQuietly(*batch, [&](BatchFields& f) {
        f.Flags &= ~BatchFields::PullDueFlag;
        f.LeftAloneCount = pulled.LeftAlone;
    });
}

void MarkPullDue(const QUuid& batchID) {
    if (const auto batch = Dbs::Batches()[batchID])
        SetPullDue(*batch);
}

Task<QList<QUuid>> GetRandomBatchesAsync(SyncRun run, qint32 start, qint32 count) {
    QList<QUuid> found;
    run.Doing(Env::rsc(Phrase::GettingBatchList));
    for (qint64 number = start; number < qint64(start) + count && !run.Cancelled(); ++number) {
        std::optional<int> refusal;
        try {
            const auto batch = Candidate(co_await KRTCmd::GetSubmissionBatchAsync(QString::number(number), run.Token));
            run.Doing(Env::rsc(Phrase::GettingBatchDetails, batch->KRTID(), batch->Name()));
            const auto stored = Dbs::Batches().AddOrUpdate(batch);
            SetPullDue(*stored);
            found << stored->ID();
        } catch (const APIHttpException& e) {
            refusal = e.Status();
            if (!refusal) {
                Env::Platform().Log(e.Message());
                break;
            }
        } catch (const std::exception&) {
            Env::Platform().Log(MessageOf(std::current_exception()));
        }
        if (refusal && refusal != 403 && refusal != 404)
            co_await Macros::Sync().StartAsync();
    }
    co_return found;
}

} // namespace Velmora
