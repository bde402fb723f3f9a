#pragma once

#include "upload/UploadStep.h"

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
    Task<> ResubmitAsync(QString bucket, HistoryItem* job);
    Task<> LinkReleasesAsync();
    Task<> WriteAndSubmitAsync(AssetStatus submitted);
    Task<> SendSubmitAsync(AssetStatus submitted);
    void MarkSubmitted(AssetStatus status) const;

    /// What the contribution is known to be linked to.
    ReleaseRefs linked_;
    bool portalLacksFiles_ = false;
};

} // namespace Velmora
