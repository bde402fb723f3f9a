#include "upload/Macro_UpdateBatches.h"

#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "upload/BatchOnKRT.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

/// If edits could not be sent, a timer tries again at the next of these times: 10 seconds after the program's start,
/// and every 5 minutes after that. It stops after three times, until there are new edits to send.
constexpr qint64 FirstRetryMs = 10'000;
constexpr qint64 RetryIntervalMs = 300'000;
constexpr int MaxRetries = 3;
/// If the portal refuses the edits of a batch this often, they are undone in the catalogue.
constexpr int MaxRefusals = 3;

void LogToHistory(const Batch& batch, const QString& action, Phrase result) {
    HistoryItem job(HistoryItemType::Download);
    job.Action = action;
    job.Failed = result != Phrase::OK;
    job.BatchName = batch.Name();
    Dbs::History().Add(job, Env::rsc(result));
}

/// True if the portal has refused the edits for good. False if the same request may succeed later.
bool IsRefusal(const std::exception_ptr& failure) {
    if (const auto* http = CastFailure<APIHttpException>(failure))
        return !http->WorthRetrying();
    return CastFailure<APIKRTException>(failure)
           || (CastFailure<APIFatalException>(failure) && !CastFailure<NotSaved>(failure));
}

/// Undoes the edits that the portal has refused: all of them, or only the name. A catalogue from an older version may
/// lack the earlier values. The edits then stay, and are no longer sent.
void RevertEdits(Batch& batch, bool onlyName) {
    const auto portalVersion = batch.Data().PortalVersion;
    if (!portalVersion)
        return batch.SetStockDirtyAndFailCount(false);
    batch.Change([&](BatchFields& f) {
        f.UpdateFailCount = 0;
        if (onlyName)
            f.Name = (*portalVersion).Name;
        else
            std::apply([&](auto... field) { ((f.*field = (*portalVersion).*field), ...); }, Batch::SyncedFields);
    });
    batch.StorePortalSnapshotForComparison(Batch(portalVersion.SharedData()));
}

/// Sends the edits of a batch to the portal. `batch` is the record in the catalogue, which the user may change during
/// each request.
Task<> UpdateAsync(std::shared_ptr<Batch> batch, std::stop_token stop) {
    co_await BatchOnKRT::UpdateFromKRT(batch->ID(), stop);
    const Batch sent(*batch);
    if (!sent.AllowEdit()) {
        LogToHistory(sent, Env::rsc(Phrase::BatchClosedNotUpdated, sent.KRTID(), sent.Name()), Phrase::NotUpdated);
        co_return;
    }
    // If the portal already has all edits, don't send the batch. Without unsent edits, the request would contain all
    // fields, and could overwrite changes that somebody makes on the portal.
    if (!sent.StockDirty())
        co_return;
    if (batch->IsStored()) {
        const auto copy = std::make_shared<Batch>(sent);
        copy->StoreSnapshotBeforePortalWrite();
        Dbs::Batches().AddOrUpdate(copy);
    }
    // Save a copy of what is being sent. If the program is killed now, its next start knows from this copy that the
    // portal may have received the edits. Otherwise it would send them again, and overwrite what somebody has changed
    // on the web site since.
    co_await SaveCatalogueOrThrowAsync();
    const auto answer = co_await KRTCmd::UpdateSubmissionBatchAsync(sent, stop);
    if (batch->IsStored()) {
        const auto copy = std::make_shared<Batch>(*batch);
        copy->StorePortalSnapshotForComparison(sent);
        ReadFromKRT(*copy, answer);
        Dbs::Batches().AddOrUpdate(copy);
    }
    LogToHistory(sent, Env::rsc(Phrase::UpdatedBatch, sent.KRTID(), sent.Name()), Phrase::OK);
}

} // namespace

Macro_UpdateBatches::Macro_UpdateBatches()
    : QueueMacro(AppEvent::BatchUpdateLoopFailed),
      retryTimer_([this] { OnRetryTimer(); }),
      onCredentialsChanged_(Dbs::Admin().CredentialsChanged.connect([this] { RequestRetry(); })),
      onSignedIn_(Macros::AfterLogin().SignedIn.connect([this] { RequestRetry(); })) {}

void Macro_UpdateBatches::Request(const QList<QUuid>& batchIDs, bool isRetry) {
    if (Dbs::Options().Is(Switch::DisableBatchKRTUpdates))
        return;
    if (!isRetry) {
        retriesLeft_ = MaxRetries;
        ScheduleRetry();
    }
    for (const QUuid& id : batchIDs)
        Enqueue(id);
    Start();
}

void Macro_UpdateBatches::RequestIfNeeded() {
    try {
        QList<QUuid> unsentIDs;
        for (const auto& batch : Dbs::Batches())
            if (batch->StockDirty())
                unsentIDs << batch->ID();
        if (!unsentIDs.isEmpty())
            Request(unsentIDs, false);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::BatchUpdatesNotQueued, std::current_exception());
    }
}

void Macro_UpdateBatches::RequestRetry() {
    // While nobody is signed in, edited batches wait in the queue. So start it again, even if no earlier update has
    // failed.
    if (!batchesToRetry_.isEmpty() || CountQueued() > 0)
        Request(std::exchange(batchesToRetry_, {}).values(), true);
}

void Macro_UpdateBatches::ScheduleRetry() {
    // The times depend only on the program's start. If each new request started the timer again, frequent edits could
    // put off the retry forever.
    const qint64 msSinceFirstRetry = std::max<qint64>(Clock::Current().MonotonicMs() - startedAt_, 0) - FirstRetryMs;
    retryTimer_.Start(msSinceFirstRetry < 0 ? -msSinceFirstRetry
                                            : RetryIntervalMs - msSinceFirstRetry % RetryIntervalMs);
}

void Macro_UpdateBatches::OnRetryTimer() {
    if (--retriesLeft_ > 0)
        ScheduleRetry();
    RequestRetry();
}

bool Macro_UpdateBatches::CanHandleNext() {
    return Dbs::Admin().Data().LoginData.ArePresent();
}

void Macro_UpdateBatches::OnFinished() {
    Env::Platform().Log(QStringLiteral("Batch updates ended"));
}

Task<> Macro_UpdateBatches::HandleAsync(QUuid batchID) {
    const auto batch = Dbs::Batches()[batchID];
    if (!batch || batch->IsLocal() || !batch->AllowEdit() || !batch->StockDirty())
        co_return;
    if (const auto failure = co_await CatchFailure(UpdateAsync(batch, NewStopToken()))) {
        LogToHistory(*batch, Env::rsc(Phrase::BatchUpdateFailed, batch->KRTID(), batch->Name(), GetUserReason(failure)),
                     Phrase::NotUpdated);
        HandleFailure(*batch, failure);
        std::rethrow_exception(failure);
    }
}

void Macro_UpdateBatches::HandleFailure(const Batch& batch, const std::exception_ptr& failure) {
    if (!batch.IsStored())
        return;
    if (!IsRefusal(failure)) {
        batchesToRetry_.insert(batch.ID());
        return;
    }
    const auto copy = std::make_shared<Batch>(batch);
    copy->Change([](BatchFields& f) { ++f.UpdateFailCount; });
    if (copy->Data().UpdateFailCount >= MaxRefusals) {
        RevertEdits(*copy, CastFailure<APIKRTException>(failure));
        // If the portal already has another batch with this name, RevertEdits has undone only the name. So send the
        // other edits again.
        if (copy->StockDirty())
            Enqueue(copy->ID());
    }
    Dbs::Batches().AddOrUpdate(copy);
    VL::ReportAppEvent(AppEvent::BatchNotUpdated, failure,
                       QStringLiteral("Batch: %1, refusals: %2").arg(batch.KRTID()).arg(batch.Data().UpdateFailCount));
}

} // namespace Velmora
