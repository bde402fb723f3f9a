#pragma once

#include "catalogue/Asset.h"
#include "catalogue/FileChange.h"
#include "portal/KRT_Contribution.h"
#include "submission/HistoryItem.h"
#include "upload/ChunkedUpload.h"
#include "upload/ReleaseLinks.h"
#include "upload/RetrySchedule.h"
#include "upload/UploadExceptions.h"

namespace Velmora {

/// The base class of the steps that bring an asset to the agency: AssetUpload, ReleaseUpload and AssetSubmission.
/// Macro_UploadAssets creates a new object for each step and each asset. AssetFileUpload, which sends the files for
/// these steps, uses the same base.
///
/// The user may edit the asset during a step. So a step reads the asset's fields again after each `co_await`.
class UploadStep {
public:
    struct Context {
        /// The asset's record in the catalogue, not a copy. The user may change it during the step.
        std::shared_ptr<Velmora::Asset> Asset;
        /// Receives the progress of the file that is being sent. It starts at 0 again with each file.
        ChunkedUpload::Progress Progress;
        /// Stops this step.
        std::stop_token Stop;
        /// True if the asset stays in the upload queue after this failure.
        std::function<bool(const std::exception_ptr&)> StaysQueued;
        /// Waits while `isBusy` returns true, for example because the user is editing the asset. Other steps run
        /// meanwhile.
        std::function<Task<>(std::function<bool()> isBusy)> WaitWhileUserIsBusy;
        /// Locked while a step uploads releases. Several assets may have the same release, and without this lock, two
        /// steps could both upload it.
        AsyncMutex& ReleaseMutex;
        /// The releases that this run of the upload has linked to each contribution.
        ReleaseLinks& Links;
        /// See Macro_UploadAssets::UploadAsync.
        const std::vector<ChangedFile>& AcceptedChanges;
    };

protected:
    explicit UploadStep(const Context& context) : context_(context), asset_(*context.Asset), stop_(context.Stop) {}

    /// Returns the portal's ID of the asset's batch. Empty while the batch exists only in the catalogue.
    QString BatchKRTID() const;

    HistoryItem CreateHistoryItem(const QString& action) const;

    /// Creates the history entry for one attempt. Only the text of the first attempt also contains the asset's type.
    HistoryItem CreateHistoryItem(Phrase firstAction, Phrase retryAction, int retryNumber) const;

    /// Gives the asset its next status. If an edit has taken the asset out of the queue during the step, the asset
    /// stays out of the queue.
    void SetAssetStatus(AssetStatus status) const;

    /// Takes the asset out of the queue after a failure, and gives it this status. Does nothing if the asset is to stay
    /// in the queue (Context::StaysQueued).
    void LeaveQueue(AssetStatus status, const std::exception_ptr& failure) const;

    /// Called when the portal has the asset's files and releases. Moves the asset to the end of the queue, to be
    /// submitted. If the user has turned off automatic submissions, takes the asset out of the queue instead, unless
    /// the user has already asked for this submission (Asset::SubmissionRequested).
    void QueueSubmissionIfEnabled() const;

    /// Called when the asset turns out to be submitted already, for example on the portal's web site. Queues the asset
    /// for AssetSubmission, which then reads the result from the portal.
    void QueueToFetchSubmissionResult() const;

    /// Sends the user's unsent edits to the portal, and adds the result to the history. Throws after a failure. Does
    /// nothing for a queued asset, because its submission sends the edits.
    ///
    /// If the upload has already sent the edits and the portal has refused them, pass this failure as
    /// `refusalToReport`. The function then doesn't send them again, but handles the failure like one of its own.
    Task<> SendUnsentEditsAsync(std::exception_ptr refusalToReport = {}) const;

    Task<KRT_Contribution> GetContributionAsync(std::stop_token stop) const;

    /// Throws SubmittedAlready if the contribution has a submission that the catalogue doesn't know of.
    void RequireNoUnrecordedSubmission(const KRT_Contribution& contribution) const;

    /// True if a step failed because the asset is already submitted. Somebody may have submitted it on the web site, or
    /// the answer to an earlier attempt was lost.
    static bool IsSubmittedAlready(const std::exception_ptr& failure);

    /// Runs `work`, which needs the asset's contribution. If it fails because the contribution was deleted on the
    /// portal, throws a failure that says so. The asset keeps the contribution's ID even then: the portal's answer may
    /// be wrong, and the portal may have the only copy of the asset's file.
    Task<> RunAndDetectDeletedContributionAsync(Task<> work) const;

    /// Copies to the asset what somebody has edited on the portal's web site. Call this before you delete the
    /// contribution, or these edits would be lost.
    void CopyEditsFromPortal(const KRT_Contribution& contribution) const;

    /// Deletes the asset's contribution on the portal, so that the asset exists only in the catalogue again. If that
    /// fails, returns the failure. The asset then keeps the contribution's ID, and its next upload cleans up.
    Task<Failure> DiscardContributionAsync() const;

    /// Throws APIFatalException if a file of the asset is missing, and UnusableFile if the program has no copy of it
    /// and the user's own file has another picture now. If only its metadata have changed, stores the new digest in the
    /// catalogue, so that the upload accepts the file as it is now. So call this before you create an AssetFileUpload.
    Task<> RequireFilesAndStoreDigestsAsync() const;

    /// Throws NoConsentToOldPicture if the agency would get an old picture, and the user hasn't accepted this when
    /// starting this upload.
    Task<> RequireConsentToOldPictureAsync() const;

    Task<bool> AreLocalFilesUnchangedAsync() const {
        co_return !co_await CatchFailure(RequireFilesAndStoreDigestsAsync());
    }

    /// Deletes the copies of the asset's files that the program made for the upload. The user's own files stay.
    Task<> DeleteLocalUploadCopiesAsync() const;

    /// Waits until the portal has read the metadata in the uploaded file, and then stores the agency's ID of the asset.
    /// After about 15 minutes it stops waiting and returns without a failure. Throws UnusableFile if the portal can't
    /// read the file, and SubmittedAlready if somebody has submitted the asset meanwhile.
    Task<> WaitForSubmittable() const;

    const Context context_;
    Asset& asset_;
    const std::stop_token stop_;

private:
    /// True if the portal no longer has the asset's contribution.
    Task<bool> IsContributionGoneAsync() const;
};

} // namespace Velmora
