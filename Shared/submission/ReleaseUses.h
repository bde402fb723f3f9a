#pragma once

#include "catalogue/AssetFields.h"
#include "store/RecordTable.h"

#include <QHash>
#include <QSet>

namespace Velmora {

/// Finds the assets of a release, and the releases of a batch. Each call first updates the index, but only for assets
/// that have changed since the last call. So it is fast enough for a list that calls it for each row.
class ReleaseUses {
public:
    const QSet<QUuid>& GetAssetIDs(const QUuid& releaseID);

    /// Returns the releases of all assets in this batch, without duplicates.
    QList<QUuid> GetReleaseIDsInBatch(const QUuid& batchID);

private:
    using Chunks = std::vector<std::shared_ptr<RecordTable<AssetFields>::Chunk>>;

    void Update();

    /// The assets at the time of the last update.
    Chunks lastChunks_;
    QHash<QUuid, QSet<QUuid>> assetsByRelease_;
    /// For each batch and release, the number of assets in the batch that have the release.
    QHash<QUuid, QHash<QUuid, int>> releaseCountsByBatch_;
};

} // namespace Velmora
