#pragma once

#include "upload/UploadStep.h"

namespace Velmora {

class AssetMetadataWriter;

/// Uploads an asset to the portal. Macro_UploadAssets runs this step first, for assets with the status Queued:
///
/// 1. Clean up what an interrupted upload has left on the portal.
/// 2. Create a contribution, which is the portal's record of the asset.
/// 3. Send the asset's files (AssetFileUpload).
/// 4. Write the asset's fields and keywords to the contribution (AssetMetadataWriter).
/// 5. Queue the asset for ReleaseUpload if it has releases. Otherwise queue it for AssetSubmission, if the user has
///    turned on automatic submissions.
class AssetUpload : public UploadStep {
public:
    explicit AssetUpload(const Context& context) : UploadStep(context) {}

    /// Uploads the asset in up to three attempts, and adds each of them to the history. After the last failure, the
    /// asset leaves the queue. After an outage it stays there, to be tried again.
    Task<> UploadAssetWithRetriesAsync();

private:
    /// What an interrupted upload has left on the portal: nothing that can be used, all of the asset's files, or even a
    /// submission of the asset.
    enum class Leftover { Nothing, WholeFile, Submission };

    /// Makes one attempt. `bucket` is the region of the storage that gets the files.
    Task<> UploadAssetAsync(QString bucket, HistoryItem* job);
    /// Adds the result of an attempt to the history, unless the next step of the upload will report it.
    void RecordAttempt(HistoryItem job, const std::exception_ptr& failure) const;
    Task<Leftover> CleanUpInterruptedUploadAsync();
    /// True if the contribution already has the asset's current files, so that they needn't be sent again.
    Task<bool> HasCurrentFileAsync(KRT_Contribution contribution) const;
    void RequireBatchOnPortal() const;
    void RequireBatchAcceptsAsset() const;
    Task<> CreateContributionAsync(QString bucket);
    Task<> CreateContributionOnPortalAsync(QString bucket);
    Task<> UploadFilesAndMetadataAsync(HistoryItem* job);
    Task<KRT_Contribution> WriteMetadataToPortalAsync(AssetMetadataWriter* metadata);

    /// What the current attempt has found on the portal before it sent anything.
    Leftover leftover_ = Leftover::Nothing;
    /// True when the portal has the asset's files.
    bool areFilesSent_ = false;
    /// True when the portal has also read the files. Only then can the program delete its own copies.
    bool areFilesConfirmed_ = false;
    /// Why the portal refused some of the fields. Null if it accepted them all.
    std::exception_ptr metadataRefusal_;
};

} // namespace Velmora
