#pragma once

#include "base/Task.h"

#include <QUuid>

#include <memory>

namespace Velmora {

class Asset;
class Batch;
struct KRT_Contribution;
enum class AppEvent;

/// A batch's life on the portal. Each of these takes the batch as it is when the portal has answered, so that nothing
/// is undone that happened to it meanwhile. For a batch that is gone they do nothing.
class BatchOnKRT {
public:
    /// Makes a batch there that is ready here. Each attempt is a job in the history. One at a time for a batch.
    static Task<> CreateOnKRTWithRetriesAsync(QUuid batchID, std::stop_token stop);

    /// Stores what the portal says about a batch that it has.
    static Task<> UpdateFromKRT(QUuid batchID, std::stop_token stop);

    /// Also frees the places that broken contributions take in a full batch, for the upload of an asset of its own.
    /// Failures are only reported.
    static Task<> UpdateFromKRTAndCleanupIfNeededAsync(QUuid batchID, std::shared_ptr<Asset> uploadingAsset,
                                                       std::stop_token stop);

    /// Whether an upload from here has asked for this contribution and got no answer: it is empty, and an asset of the
    /// batch that lacks an answer has its file's name, and asked just before it was made. Such an asset is
    /// PartlyUploaded() without a KRTID(). That upload may still be under way, unless it is the caller's own.
    static bool IsOrphan(const KRT_Contribution& contribution, const Batch& batch,
                         const Asset* uploadingAsset = nullptr);

    /// Clears away what earlier uploads of the asset have lost so.
    static Task<> DeleteOrphansAsync(std::shared_ptr<Asset> asset, std::stop_token stop);

    /// Reports the releases that the portal has in the batch as this event. Failures are only reported.
    static Task<> LogReleases(QUuid batchID, AppEvent event, std::stop_token stop);

private:
    static Task<> CreateOnKRTAsync(QUuid batchID, std::stop_token stop);
};

} // namespace Velmora
