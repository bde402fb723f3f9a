#include "submission/Batch.h"

#include "runtime/Dbs.h"
#include "submission/Batches.h"

namespace Velmora {

namespace {

std::shared_ptr<const BatchFields> NewBatchFields() {
    auto fields = std::make_shared<BatchFields>();
    fields->ID = QUuid::createUuid();
    fields->AddedAt = DateTime::Now();
    return fields;
}

} // namespace

Batch::Batch() : Record(NewBatchFields()) {}

void Batch::AddAsset(const QUuid& assetID, bool quiet) {
    if (assetIDs_.isEmpty())
        firstAssetID_ = assetID;
    assetIDs_.insert(assetID);
    if (!quiet)
        AnnounceAssets();
}

void Batch::RemoveAsset(const QUuid& assetID) {
    assetIDs_.remove(assetID);
    if (firstAssetID_ == assetID)
        firstAssetID_ = assetIDs_.isEmpty() ? QUuid() : *assetIDs_.cbegin();
    AnnounceAssets();
}

void Batch::AnnounceAssets() {
    auto& batches = Dbs::Batches();
    if (const auto stored = batches[ID()])
        batches.NotifyItemChanged(stored, false);
}

} // namespace Velmora
