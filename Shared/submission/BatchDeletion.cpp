#include "submission/BatchDeletion.h"

#include "base/TimeSlice.h"
#include "catalogue/AssetDeletion.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"

namespace Velmora {

namespace {

/// Deletes the assets of a batch and then the batch itself. In the reverse order, the catalogue could be saved in
/// between, with assets that have no batch. Files may be added to the batch meanwhile, so this repeats until no new
/// assets are found. The batch stays if one of its assets is being uploaded or moved.
Task<> DeleteWithAssets(QUuid id) {
    QSet<QUuid> deletedIDs;
    while (const auto batch = Dbs::Batches()[id]) {
        if (batch->AssetIDs().isEmpty() || batch->AssetIDs() == deletedIDs) {
            if (batch->AllowDelete())
                Dbs::Batches().Remove(batch);
            break;
        }
        deletedIDs = batch->AssetIDs();
        co_await DeleteAssets(deletedIDs);
    }
}

} // namespace

Task<> DeleteBatches(std::vector<QUuid> ids) {
    QSet<QUuid> assets;
    for (const QUuid& id : ids)
        if (const auto batch = Dbs::Batches()[id]; batch && ids.size() > 1)
            assets.unite(batch->AssetIDs());
    if (!assets.isEmpty())
        co_await DeleteAssets(std::move(assets));
    TimeSlice timeSlice;
    for (const QUuid& id : ids) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        co_await DeleteWithAssets(id);
    }
}

void Batch::Delete() {
    Forget(DeleteBatches({ID()}));
}

} // namespace Velmora
