#pragma once

#include "catalogue/AssetFields.h"
#include "store/RecordTable.h"

#include <QHash>
#include <QSet>

namespace Velmora {

/// Which assets have which release, and which releases are in which batch. It looks only at the assets that changed
/// since it was last asked, so that lists may ask it for each of their rows.
class ReleaseUses {
public:
    const QSet<QUuid>& GetAssetIDs(const QUuid& releaseID);

    /// The releases that the batch's assets have, each once.
    QList<QUuid> GetReleaseIDsInBatch(const QUuid& batchID);

private:
    using Chunks = std::vector<std::shared_ptr<RecordTable<AssetFields>::Chunk>>;

    void Update();

    /// The assets as they were when it was last asked.
    Chunks lastChunks_;
    QHash<QUuid, QSet<QUuid>> assetsByRelease_;
    /// By batch and release, the number of assets.
    QHash<QUuid, QHash<QUuid, int>> releaseCountsByBatch_;
};

} // namespace Velmora
