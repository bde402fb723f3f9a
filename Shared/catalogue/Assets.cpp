/*
 * Keeps the assets together with secondary indexes and a set of queued IDs, so that finding an
 * asset by another key needs no scan of the catalogue. Adding and removing change the collection
 * first, then the indexes, then the batch, and notify listeners last, so that a listener finds
 * them in agreement. BuildAsync makes the indexes from a whole table, while Update adjusts them by
 * the fields before and after a change.
 */
#include "catalogue/Assets.h"

#include "base/Clock.h"
#include "catalogue/AssetMoves.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"
#include "submission/DeletedUploads.h"
#include "undo/UndoHandler.h"

namespace Velmora {

// Made anew at each start, so it can be compared within a run but not across runs.
const QUuid Assets::BackgroundChangeID = QUuid::createUuid();

Assets::Item Assets::GetForKRTID(const QString& id) const {
    return indexes_.byKRTID.Find(*this, id);
}

Assets::Item Assets::GetForMasterID(const QString& id) const {
    return indexes_.byMasterID.Find(*this, id);
}

Assets::Item Assets::GetForLumbreID(qint64 id) const {
    return indexes_.byLumbreID.Find(*this, id);
}

Assets::Item Assets::GetForFileHash(const QByteArray& hash) const {
    return indexes_.byFileHash.Find(*this, hash);
}

Assets::Item Assets::GetForRasterHash(const QByteArray& hash) const {
    return indexes_.byRasterHash.Find(*this, hash);
}

bool Assets::HasCopyInOtherBatch(const Asset& original) const {
    const QUuid& origin = original.Data().Origin;
    // Assets that have moved away don't count, so an original with that mark isn't found as its
    // own copy.
    return indexes_.byOrigin.HasAny(*this, origin, [](const Asset& asset) { return !asset.MovedAway(); })
           || Dbs::DeletedUploads().HasDeletedCopyInOtherBatch(origin);
}

Assets::Item Assets::GetForID(const QString& id) const {
    const auto parsed = QUuid::fromString(id);
    // QUuid::fromString also accepts braces and upper case. Converting back and comparing rejects
    // those spellings, and also malformed text, which parses to a null UUID.
    return parsed.toString(QUuid::WithoutBraces) == id ? (*this)[parsed] : nullptr;
}

Assets::Item Assets::AddOrUpdate(const Item& asset, bool keepUndo, std::optional<QUuid> changeID) {
    if (!keepUndo)
        Dbs::UndoHandler().Clear();
    const auto stored = (*this)[asset->ID()];
    auto& batches = Dbs::Batches();
    if (!stored) {
        Put(asset);
        indexes_.Update(nullptr, &asset->Data());
        if (const auto batch = batches[asset->BatchID()])
            batch->AddAsset(asset->ID(), false);
        NotifyItemAdded(asset, true);
        return asset;
    }
    // Look up the old batch before the swap, which can overwrite the batch ID.
    const auto batchBefore = batches[stored->BatchID()];
    // An equal copy changes nothing here: no new time stamp and no notification.
    if (stored->SwapIfDifferent(*asset)) {
        if (const auto batch = batches[stored->BatchID()]; batch != batchBefore) {
            if (batchBefore)
                batchBefore->RemoveAsset(stored->ID());
            if (batch)
                batch->AddAsset(stored->ID(), false);
        }
        stored->SetLastChangeTicks(Clock::Current().MonotonicMs() * DateTime::TicksPerMillisecond);
        NotifyItemChanged(stored, true, changeID);
    }
    return stored;
}

void Assets::Remove(const Item& asset) {
    // Uses the fields of the asset taken out, because `asset` could be a copy with other keys.
    if (const auto removed = Take(asset->ID()))
        indexes_.Update(&removed->Data(), nullptr);
    if (const auto batch = Dbs::Batches()[asset->BatchID()])
        batch->RemoveAsset(asset->ID());
    NotifyItemRemoved(asset, true);
}

void Assets::Clear() {
    indexes_ = {};
    PersistableRootCollection::Clear();
}

std::vector<Assets::Item> Assets::UploadQueue() const {
    std::vector<Item> queue;
    for (const QUuid& id : indexes_.uploadQueue)
        queue.push_back((*this)[id]);
    return queue;
}

Assets::Item Assets::GetNextUploadAsset(const std::function<bool(const Asset&)>& mayStart) const {
    Item next;
    // If the queue yields orders 7, 3 and 5 and all may start, `mayStart` is asked about 7 and 3
    // but not 5. It can accept an asset that isn't returned in the end, so it must not have side
    // effects.
    for (const Item& asset : UploadQueue())
        if (!asset->IsUploading() && (!next || asset->UploadOrder() < next->UploadOrder())
            && (!mayStart || mayStart(*asset)))
            next = asset;
    return next;
}

auto Assets::Indexes::BuildAsync(RecordTable<AssetFields> assets) -> Task<Indexes> {
    const auto start = [&](auto index) {
        return OnPool([index, assets]() mutable {
            index.SetEntries(index.BuildEntries(assets));
            return index;
        });
    };
    const Indexes empty;
    // Create all jobs before the first co_await. Awaiting each one here would run them one after
    // the other.
    auto krtIDs = start(empty.byKRTID);
    auto masterIDs = start(empty.byMasterID);
    auto lumbreIDs = start(empty.byLumbreID);
    auto fileHashes = start(empty.byFileHash);
    auto rasterHashes = start(empty.byRasterHash);
    auto origins = start(empty.byOrigin);
    Indexes indexes;
    indexes.uploadQueue = co_await OnPool([assets] {
        QSet<QUuid> queue;
        assets.ForEach([&](const auto& asset) {
            if (asset->IsInQueue())
                queue.insert(asset->ID);
        });
        return queue;
    });
    indexes.byKRTID = co_await std::move(krtIDs);
    indexes.byMasterID = co_await std::move(masterIDs);
    indexes.byLumbreID = co_await std::move(lumbreIDs);
    indexes.byFileHash = co_await std::move(fileHashes);
    indexes.byRasterHash = co_await std::move(rasterHashes);
    indexes.byOrigin = co_await std::move(origins);
    co_return indexes;
}

void Assets::Indexes::Update(const AssetFields* before, const AssetFields* after) {
    byKRTID.Update(before, after);
    byMasterID.Update(before, after);
    byLumbreID.Update(before, after);
    byFileHash.Update(before, after);
    byRasterHash.Update(before, after);
    byOrigin.Update(before, after);
    // Inserting an asset that stays queued has no effect. One that leaves the queue or the
    // catalogue is taken out by its old ID.
    if (after && after->IsInQueue())
        uploadQueue.insert(after->ID);
    else if (before)
        uploadQueue.remove(before->ID);
}

} // namespace Velmora
