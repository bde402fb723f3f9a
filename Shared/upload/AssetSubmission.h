#pragma once

#include "upload/ReleaseUpload.h"

namespace Velmora {

/// The last step: hands a contribution to the agency's reviewers. After a failure the asset is out of the queue.
///
/// Edits, syncs and restarts all bring assets here, and this can't be taken back. So it relies on no status: it makes
/// sure by itself that the asset has no errors, that the contribution has exactly its releases, and that it was not
/// submitted before.
class AssetSubmission : public UploadStep {
public:
    explicit AssetSubmission(const Context& context) : UploadStep(context) {}

    /// Whether only its upload has queued it for this, and the user no longer wants that.
    static bool IsAutoSubmitDisabled(const Asset& asset);

    Task<> SubmitAsync();

    /// For an asset that came back to be revised: with its new files, if it has any, and its releases. Each attempt is
    /// a job in the history.
    Task<> ResubmitWithRetriesAsync();

private:
    /// Tells how the job went. True when the asset is submitted: where the portal had taken it before, it is marked
    /// now.
    bool RecordJobResult(const HistoryItem& job, const std::exception_ptr& failure, AssetStatus submittedStatus);
    /// Takes over what came of a submission that the asset knew nothing of.
    void ApplyUnrecordedSubmission(const KRT_Contribution& contribution);
    void MarkSubmitted(AssetStatus status, std::optional<DateTime> submittedAt = {});
    Task<> SendFilesAndSubmitAsync(AssetStatus submittedStatus, QString bucket, HistoryItem* job);
    Task<> LinkReleasesIfNeededAsync();
    void RequireReadyToSubmit() const;
    Task<> WriteAndSubmitAsync(AssetStatus submittedStatus);
    bool IsBeingEdited() const;
    Task<> LookUpKeywordsAsync() const;
    Task<> WriteLastEditsAsync();
    Task<Failure> SendSubmitRequestAsync(AssetStatus submittedStatus);
    /// After a submission that has gone well.
    Task<> FinishSubmissionAsync();
    Task<> SendLateEditsAsync();
    Task<> WriteLateEditsAsync();

    /// Whether edits could follow its submission: it had no errors then, and shows none from then on, and all its
    /// keywords were looked up.
    bool canSendLateEdits_ = true;
};

} // namespace Velmora
