#include "catalogue/Assets.h"

#include "runtime/Dbs.h"
#include "submission/Batches.h"

namespace Velmora {

const QUuid Assets::BackgroundChangeID = QUuid::createUuid();

Assets::Item Assets::GetForKRTID(const QString& id) const {
    return byKRTID_.Find(*this, id);
}

Assets::Item Assets::GetForMasterID(const QString& id) const {
    return byMasterID_.Find(*this, id);
}

Assets::Item Assets::GetForLumbreID(qint64 id) const {
    return byLumbreID_.Find(*this, id);
}

Assets::Item Assets::GetForFileHash(const QByteArray& hash) const {
    return byFileHash_.Find(*this, hash);
}

Assets::Item Assets::GetForRasterHash(const QByteArray& hash) const {
    return byRasterHash_.Find(*this, hash);
}

Assets::Item Assets::GetForID(const QString& id) const {
    const auto parsed = QUuid::fromString(id);
    return parsed.toString(QUuid::WithoutBraces) == id ? (*this)[parsed] : nullptr;
}

Assets::Item Assets::AddOrUpdate(const Item& asset, bool keepUndo, std::optional<QUuid> changeID) {
    Q_UNUSED(keepUndo);
    const auto stored = (*this)[asset->ID()];
    auto& batches = Dbs::Batches();
    if (!stored) {
        Put(asset);
        UpdateIndexes(asset.get(), nullptr, &asset->Data());
        if (const auto batch = batches[asset->BatchID()])
            batch->AddAsset(asset->ID(), false);
        NotifyItemAdded(asset, true);
        return asset;
    }
    const auto batchBefore = batches[stored->BatchID()];
    if (stored->SwapIfDifferent(*asset)) {
        if (const auto batch = batches[stored->BatchID()]; batch != batchBefore) {
            if (batchBefore)
                batchBefore->RemoveAsset(stored->ID());
            if (batch)
                batch->AddAsset(stored->ID(), false);
        }
        NotifyItemChanged(stored, true, changeID);
    }
    return stored;
}

void Assets::Remove(const Item& asset) {
    if (const auto taken = Take(asset->ID()))
        UpdateIndexes(taken.get(), &taken->Data(), nullptr);
    if (const auto batch = Dbs::Batches()[asset->BatchID()])
        batch->RemoveAsset(asset->ID());
    NotifyItemRemoved(asset, true);
}

void Assets::UpdateIndexes(Asset* asset, const AssetFields* before, const AssetFields* after) {
    byKRTID_.Update(asset, before, after);
    byMasterID_.Update(asset, before, after);
    byLumbreID_.Update(asset, before, after);
    byFileHash_.Update(asset, before, after);
    byRasterHash_.Update(asset, before, after);
}

void Assets::Clear() {
    byKRTID_.Drop();
    byMasterID_.Drop();
    byLumbreID_.Drop();
    byFileHash_.Drop();
    byRasterHash_.Drop();
    PersistableRootCollection::Clear();
}

} // namespace Velmora
