/*
 * Asks the portal about the releases of given batches, in two independent ways. One has BatchOnKRT
 * log the releases of each batch that is still under review, the other matches the portal's
 * releases with those in Dbs and requests missing thumbnails. Both receive only IDs and look each
 * batch up in the loop, so a batch that was deleted meanwhile is skipped.
 */
#include "sync/ReleaseSync.h"

#include "base/TimeSlice.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "sync/Macro_DownloadReleaseThumbs.h"
#include "upload/BatchOnKRT.h"

namespace Velmora {

namespace {

// The status alone isn't enough: an Active batch with a PendingCount of 0 and a RevisableCount of
// 2 passes, but with 0 and 0 it doesn't.
bool IsUnderReview(const Batch& batch) {
    return (batch.Status() == BatchStatus::Active || batch.Status() == BatchStatus::ToRevise)
           && (batch.Data().PendingCount > 0 || batch.Data().RevisableCount > 0);
}

// Returns a known release unchanged if either of its names matches. ReadFromKRT fills only new
// ones.
std::shared_ptr<Release> FindOrAdd(const KRT_Release& message) {
    for (const auto& known : Dbs::Releases())
        if (known->GetFilenameForKRT() == message.file_name || known->Name() == message.file_name)
            return known;
    const auto release = std::make_shared<Release>();
    release->Change([&](ReleaseFields& f) { f.Name = message.file_name; });
    ReadFromKRT(*release, message);
    return Dbs::Releases().AddOrUpdate(release);
}

} // namespace

Task<> LogBatchReleasesAsync(SyncRun run, QList<QUuid> batchIDs) {
    TimeSlice timeSlice;
    for (const QUuid& id : batchIDs) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        const auto batch = Dbs::Batches()[id];
        if (!run.Cancelled() && batch && IsUnderReview(*batch) && !batch->Releases().empty())
            co_await BatchOnKRT::LogReleases(id, AppEvent::SyncedReleases, run.Token);
    }
}

Task<bool> GetReleasesAsync(SyncRun run, QList<QUuid> batchIDs) {
    // The try block spans all batches: if the request for the second of three fails, the third
    // isn't asked for, while releases added for the first stay stored.
    StepEntry entry(Phrase::GettingReleases);
    try {
        for (const QUuid& id : batchIDs) {
            const auto batch = Dbs::Batches()[id];
            if (!batch || batch->IsLocal())
                continue;
            run.ShowAction(Env::rsc(Phrase::GettingReleasesOfBatch, batch->KRTID(), batch->Name()));
            const KRT_Releases messages = co_await KRTCmd::GetReleaseMetadataAsync(batch->KRTID(), run.Token);
            for (const KRT_Release& message : messages) {
                if (!message.HasDocument())
                    continue;
                if (const auto release = FindOrAdd(message); !release->ThumbsExist()) {
                    release->StorageURL = message.storage_url;
                    Macros::DownloadReleaseThumbs().Request(release->ID());
                }
            }
        }
        co_return entry.LogSuccess();
    } catch (...) {
        co_return entry.LogFailure(AppEvent::SyncReleasesFailed);
    }
}

} // namespace Velmora
