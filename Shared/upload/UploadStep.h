#pragma once

#include "catalogue/Asset.h"
#include "portal/KRT_Contribution.h"
#include "submission/HistoryItem.h"
#include "upload/ChunkedUpload.h"
#include "upload/ReleaseLinks.h"
#include "upload/RetrySchedule.h"
#include "upload/UploadExceptions.h"

namespace Velmora {

/// One step of one asset on its way to the agency, and what all steps have in common. The user may edit the asset all
/// the while, so nothing of it is kept across a wait.
class UploadStep {
public:
    struct Context {
        /// The record of the catalogue, not a copy.
        std::shared_ptr<Velmora::Asset> Asset;
        /// Of each file in turn.
        ChunkedUpload::Progress Progress;
        std::stop_token Stop;
        /// Whether after such a failure the asset waits in the queue.
        std::function<bool(const std::exception_ptr&)> StaysQueued;
        /// Waits as long as the user is busy with the asset. Other steps run meanwhile.
        std::function<Task<>(std::function<bool()> isBusy)> WaitForUser;
        /// Assets share releases, and none may reach a batch twice.
        AsyncMutex& ReleaseMutex;
        ReleaseLinks& Links;
    };

    /// What messages call an asset.
    static QString GetAssetLabel(const Asset& asset);

protected:
    explicit UploadStep(const Context& context) : context_(context), asset_(*context.Asset), stop_(context.Stop) {}

    /// Empty as long as the batch is local.
    QString BatchKRTID() const;

    HistoryItem NewHistoryItem(const QString& action) const;

    /// The action of a first attempt names the asset's type too.
    HistoryItem NewHistoryItem(Phrase firstAction, Phrase retryAction, int retryNumber) const;

    /// Gives the asset its next status. One that an edit has taken out of the queue meanwhile stays out.
    void SetNextStatus(AssetStatus status) const;

    /// After a failure the asset leaves the queue with that status, unless its run lets it wait there.
    void LeaveQueue(AssetStatus status, const std::exception_ptr& failure) const;

    /// For an asset that is on the portal with its releases: to the queue's end, or out of it, as the settings say.
    void QueueSubmissionIfEnabled() const;

    /// For one that was submitted meanwhile, be it on the web site: that step finds out what came of it.
    void QueueForSubmissionCheck() const;

    /// Writes what the portal has not taken of an asset that is uploaded, unless it has just refused that for good, and
    /// tells how that went. A submission that follows does so itself.
    Task<> WriteUnsentEditsAsync(std::exception_ptr refusal = {}) const;

    Task<KRT_Contribution> GetContributionAsync(std::stop_token stop) const;

    /// Throws SubmittedAlready if it has a submission that the asset knows nothing of.
    void RequireNoUnrecordedSubmission(const KRT_Contribution& contribution) const;

    /// Whether a step failed only since somebody has submitted the asset: on the web site, or an earlier attempt whose
    /// answer never came back.
    static bool IsSubmittedAlready(const std::exception_ptr& failure);

    /// Awaits work on the contribution. If it fails because that was deleted on the portal, the failure says so. The
    /// asset keeps its IDs: no answer proves that it is gone for good, and the portal may have its only file.
    Task<> RunAndDetectDeletionAsync(Task<> work) const;

    /// Takes the contribution off the portal. The asset is a local one again, unless that fails: then it keeps the
    /// contribution's ID, for the next upload to clear it away.
    Task<Failure> DiscardContributionAsync() const;

    /// Throws APIFatalException unless all files that the asset is made of are there, on whatever drive: UnusableFile
    /// when another lies in the place of one.
    Task<> RequireFilesAsync() const;

    Task<bool> AreFilesThereAsync() const { co_return !co_await CatchFailure(RequireFilesAsync()); }

    /// The copies that were made for the upload.
    Task<> DeleteFullResFilesAsync() const;

    /// Waits until the portal has read the file, for a quarter of an hour at most, and takes over its master ID. Throws
    /// UnusableFile, and as RequireNoUnrecordedSubmission does.
    Task<> WaitForSubmittable() const;

    const Context context_;
    Asset& asset_;
    const std::stop_token stop_;

private:
    Task<bool> IsContributionGoneAsync() const;
};

} // namespace Velmora
