#include "submission/ReleaseUses.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"

namespace Velmora {

namespace {

/// Calls `action` with each asset in `chunks` that is missing or different in `others`.
template <typename Chunks, typename Action>
void ForEachChangedAsset(const Chunks& chunks, const Chunks& others, Action action) {
    for (size_t i = 0; i < chunks.size(); ++i) {
        const auto* other = i < others.size() ? others[i].get() : nullptr;
        if (chunks[i].get() == other)
            continue;
        for (size_t slot = 0; slot < chunks[i]->size(); ++slot)
            if (const auto& asset = (*chunks[i])[slot]; asset && (!other || asset != (*other)[slot]))
                action(*asset);
    }
}

} // namespace

const QSet<QUuid>& ReleaseUses::GetAssetIDs(const QUuid& releaseID) {
    static const QSet<QUuid> noAssets;
    Update();
    const auto found = assetsByRelease_.constFind(releaseID);
    return found == assetsByRelease_.cend() ? noAssets : *found;
}

QList<QUuid> ReleaseUses::GetReleaseIDsInBatch(const QUuid& batchID) {
    Update();
    return releaseCountsByBatch_.value(batchID).keys();
}

void ReleaseUses::Update() {
    const auto& assets = Dbs::Assets().Values().Chunks();
    if (assets == lastChunks_)
        return;
    // ForEachChangedAsset compares the tables place by place. So an asset that has moved to another place is both
    // removed and added here. Remove first: in the reverse order, the asset would be missing afterwards.
    ForEachChangedAsset(lastChunks_, assets, [this](const AssetFields& asset) {
        for (const ReleaseRef& ref : asset.ReleaseRefs->Refs) {
            assetsByRelease_[ref.ReleaseID].remove(asset.ID);
            auto& inBatch = releaseCountsByBatch_[asset.BatchID];
            if (--inBatch[ref.ReleaseID] == 0)
                inBatch.remove(ref.ReleaseID);
        }
    });
    ForEachChangedAsset(assets, lastChunks_, [this](const AssetFields& asset) {
        for (const ReleaseRef& ref : asset.ReleaseRefs->Refs) {
            assetsByRelease_[ref.ReleaseID].insert(asset.ID);
            ++releaseCountsByBatch_[asset.BatchID][ref.ReleaseID];
        }
    });
    lastChunks_ = assets;
}

} // namespace Velmora
