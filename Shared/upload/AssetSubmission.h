#pragma once

#include "upload/ReleaseUpload.h"

namespace Velmora {

/// Submits an uploaded asset to the agency's reviewers. Macro_UploadAssets runs this step last, for assets with the
/// status QueuedSubmit or QueuedResubmit:
///
/// 1. Send the asset's new files, if the user has replaced them since the upload.
/// 2. Wait until the portal has read the files.
/// 3. Wait until the user has stopped editing the asset. Then link its releases, and send the last edits.
/// 4. Send the request to submit. If its answer is lost, ask the portal whether the request has arrived.
/// 5. Delete the program's copies of the files, and send the edits that the user has made meanwhile.
///
/// A submission can't be undone. The asset's status proves nothing, because an edit, a sync or a restart may have set
/// it. So this class itself checks that the asset has no errors, that its releases are linked, that it isn't submitted
/// already, and that there is no newer version of its file that the user doesn't know of.
class AssetSubmission : public UploadStep {
public:
    explicit AssetSubmission(const Context& context) : UploadStep(context) {}

    /// True if the upload has queued the asset for submission, and the user has turned off automatic submissions since
    /// then.
    static bool IsAutoSubmitDisabled(const Asset& asset);

    /// Submits the asset for the first time. After a failure, the asset leaves the queue. After an outage it stays
    /// there, to be tried again.
    Task<> SubmitAsync();

    /// Submits the asset again after the reviewers have sent it back to be revised. Makes up to three attempts and adds
    /// them to the history.
    Task<> ResubmitWithRetriesAsync();

private:
    // The five steps that the comment on this class lists. Step 2 is WaitForSubmittable, a function of the base class.

    /// Runs steps 1 to 4, and returns when the asset is submitted. While the portal is busy, repeats steps 3 and 4.
    Task<> RunStepsUntilSubmittedAsync(AssetStatus submittedStatus, QString bucket, HistoryItem* job);
    /// Step 1. `bucket` is the region of the storage that gets the new files.
    Task<> SendNewFilesAsync(QString bucket, HistoryItem* job);
    /// Step 3.
    Task<> SendEditsBeforeSubmissionAsync();
    /// Step 4. Returns null if the asset is submitted, and the portal's refusal if it isn't.
    Task<Failure> SendSubmitRequestAsync(AssetStatus submittedStatus);
    /// Step 5. If the portal doesn't accept the edits, they stay marked as unsent, so that a sync doesn't overwrite
    /// them.
    Task<> DeleteLocalCopiesAndSendLateEditsAsync();

    // Parts of these steps.

    bool IsUserEditingAsset() const;
    Task<> AddTermsMatchingKeywordsAsync() const;
    Task<> LinkReleasesIfNeededAsync();
    void RequireReadyToSubmit() const;
    void MarkSubmitted(AssetStatus status, std::optional<DateTime> submittedAt = {});
    /// Updates the asset after a submission that the catalogue didn't know of.
    void ApplyUnrecordedSubmission(const KRT_Contribution& contribution);
    /// Adds the result of the submission to the history. Returns true if the asset is submitted. If the asset turned
    /// out to be submitted already, for example on the web site, also stores that in the asset.
    bool RecordJobResult(const HistoryItem& job, const std::exception_ptr& failure, AssetStatus submittedStatus);

    /// True if edits that the user made during the submission may still be sent: when the asset was submitted, it had
    /// no errors, and all its keywords were looked up. This is stored because a submitted asset no longer reports
    /// errors.
    bool canSendLateEdits_ = true;
};

} // namespace Velmora
