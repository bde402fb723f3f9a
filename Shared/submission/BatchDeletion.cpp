#include "submission/BatchDeletion.h"

#include "base/TimeSlice.h"
#include "catalogue/AssetDeletion.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"

namespace Velmora {

namespace {

/// The batch goes last, or a save in between would keep assets without one. Files may still come in meanwhile, and with
/// an asset whose upload has begun the batch stays.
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
