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

    Task<> SubmitAsync();

    /// For an asset that came back to be revised: with its new files, if it has any, and its releases. Each attempt is
    /// a job in the history.
    Task<> ResubmitWithRetriesAsync();

private:
    static void Log(const HistoryItem& job, const std::exception_ptr& failure);
    Task<> SubmitWithNewFilesAsync(HistoryItem* job);
    Task<> TakeNewsAsync();
    Task<> ResubmitAsync(QString bucket, HistoryItem* job);
    Task<> ResubmitWithFilesAsync();
    Task<> ReplaceFilesIfNewAsync(QString bucket, HistoryItem* job);
    Task<> LinkReleasesAsync();

    bool AreReleasesLinked() const { return ReleaseUpload::AreLinked(context_); }

    void RequireFit() const;
    Task<> WriteAndSubmitAsync(AssetStatus submitted);
    Task<> SendWithRetriesAsync(AssetStatus submitted);
    bool IsBeingEdited() const;
    Task<> LookUpKeywordsAsync() const;
    Task<> WriteLastEditsAndSendAsync(AssetStatus submitted);
    Task<> SendSubmitAsync(AssetStatus submitted);
    Task<> SendLateEditsAsync();
    Task<> WriteLateEditsAsync();

    bool portalLacksFiles_ = false;
    /// The request to submit was sent, and nobody knows what became of it.
    bool isInDoubt_ = false;
    /// The portal has refused the request for now.
    bool isPortalBusy_ = false;
};

} // namespace Velmora
