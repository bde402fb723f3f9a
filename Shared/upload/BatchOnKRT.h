#pragma once

#include "base/Task.h"

#include <QUuid>

#include <memory>

namespace Velmora {

class Asset;
class Batch;
struct KRT_Contribution;
enum class AppEvent;

/// Creates batches on the portal, updates them in the catalogue, and deletes what failed uploads have left in them.
/// Macro_UploadAssets creates a new batch before it uploads the first asset. The other functions are called by the
/// steps of the upload, by Macro_UpdateBatches and by the sync.
///
/// The user may edit or delete a batch during a request. So each function gets the batch from the catalogue again when
/// the answer arrives. For a deleted batch, the functions do nothing.
class BatchOnKRT {
public:
    /// Creates the batch on the portal if its status is Ready, which means that it exists only in the catalogue so far.
    /// Makes up to three attempts and adds them to the history. Must not run twice at the same time for one batch.
    static Task<> CreateOnKRTWithRetriesAsync(QUuid batchID, std::stop_token stop);

    /// Gets the batch from the portal and updates it in the catalogue. If the portal no longer has it, marks the batch
    /// as gone and throws.
    static Task<> UpdateFromKRT(QUuid batchID, std::stop_token stop);

    /// Like UpdateFromKRT, but also makes room in a full batch for `uploadingAsset`: it deletes contributions whose
    /// upload has failed. Failures are reported and not thrown.
    static Task<> UpdateFromKRTAndCleanupIfNeededAsync(QUuid batchID, std::shared_ptr<Asset> uploadingAsset,
                                                       std::stop_token stop);

    /// True if an upload of this program has created the contribution, but never got the answer with its ID. Such a
    /// contribution is recognised by these signs:
    ///
    /// - The portal hasn't received a file for it.
    /// - The portal created it while the request for the contribution of an asset was on its way. This asset is in the
    ///   batch, and has no contribution.
    /// - It has the file names of this request.
    ///
    /// While the upload of such an asset is running, the answer may still arrive, so the result is false. This doesn't
    /// apply to `uploadingAsset`, whose own upload calls this function.
    static bool IsLeftoverOfInterruptedUpload(const KRT_Contribution& contribution, const Batch& batch,
                                              const Asset* uploadingAsset = nullptr);

    /// Deletes all contributions in the asset's batch for which IsLeftoverOfInterruptedUpload returns true. An upload
    /// calls this before it creates a new contribution for the asset.
    static Task<> DeleteLeftoversOfInterruptedUploadsAsync(std::shared_ptr<Asset> asset, std::stop_token stop);

    /// Sends the list of releases in the batch to our backend, in a report of the type `event`. Failures are reported
    /// and not thrown.
    static Task<> LogReleases(QUuid batchID, AppEvent event, std::stop_token stop);

private:
    static Task<> CreateOnKRTAsync(QUuid batchID, std::stop_token stop);
};

} // namespace Velmora
