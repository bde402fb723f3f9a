#pragma once

#include "upload/UploadStep.h"

namespace Velmora {

class AssetMetadataWriter;

/// The first step of a queued asset: a new contribution on the portal, with its files and its metadata.
class AssetUpload : public UploadStep {
public:
    explicit AssetUpload(const Context& context) : UploadStep(context) {}

    /// Each attempt is a job in the history. After the last failure the asset is out of the queue, and local again.
    Task<> UploadAssetWithRetriesAsync();

private:
    /// What an upload that was cut short has left on the portal.
    enum class Leftover { Nothing, WholeFile, Submission };

    Task<> UploadAssetAsync(QString bucket, HistoryItem* job);
    Task<Leftover> CleanUpInterruptedUploadAsync();
    Task<bool> HasCurrentFileAsync(KRT_Contribution contribution) const;
    void RequireBatchOnPortal() const;
    void RequireBatchAcceptsAsset() const;
    Task<> CreateContributionAsync(QString bucket);
    Task<> RequestContributionAsync(QString bucket);
    Task<> UploadFilesAndMetadataAsync(HistoryItem* job, bool areFilesOnPortal);
    Task<KRT_Contribution> WriteMetadataAsync(AssetMetadataWriter* metadata);

    /// The files were sent, and then the portal confirmed them.
    bool areFilesSent_ = false;
    bool areFilesConfirmed_ = false;
    /// Why the portal has not taken all of the metadata.
    std::exception_ptr metadataRefusal_;
};

} // namespace Velmora
