#pragma once

#include "upload/ReleaseUpload.h"

namespace Velmora {

/// The last step: hands a contribution to the agency's reviewers. After a failure the asset is out of the queue.
class AssetSubmission : public UploadStep {
public:
    explicit AssetSubmission(const Context& context) : UploadStep(context) {}

    Task<> SubmitAsync();

    /// For an asset that came back to be revised: with its new files, if it has any, and its releases. Each attempt is
    /// a job in the history.
    Task<> ResubmitWithRetriesAsync();

private:
    Task<> SubmitWithNewFilesAsync(HistoryItem* job);
    Task<> ResubmitAsync(QString bucket, HistoryItem* job);
    Task<> ReplaceFilesIfNewAsync(QString bucket, HistoryItem* job);
    Task<> LinkReleasesAsync();
    bool AreReleasesLinked() const;
    void RequireInQueue() const;
    Task<> WriteAndSubmitAsync(AssetStatus submitted);
    Task<> SendSubmitAsync(AssetStatus submitted);
    void MarkSubmitted(AssetStatus status);
    Task<> SendLateEditsAsync();
    Task<> WriteLateEditsAsync();

    /// What the contribution is known to be linked to.
    QSet<QString> linked_ = ReleaseUpload::NamesOf(asset_);
    bool portalLacksFiles_ = false;
    /// As it was submitted. From then on it shows none.
    bool hadErrors_ = false;
};

} // namespace Velmora
