#include "sync/CatalogueCleanup.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/PortalFields.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"

namespace Velmora {

namespace {

/// Returns the asset's Lumbre ID. Videos get a suffix, since a photo and a video may have the same ID.
QString GetLumbreKey(const Asset& asset) {
    const QString lumbreID = asset.LumbreIDStr();
    return asset.AssetMediaType() == MediaType::Video && !lumbreID.isEmpty() ? lumbreID + " (video)" : lumbreID;
}

/// Finds assets with the same master ID or, with `byLumbreID`, the same Lumbre ID. Returns the first and the last of
/// them for each ID. Assets with different master IDs are never duplicates, so a Lumbre ID that they share is left out.
QMap<QString, std::pair<QUuid, QUuid>> FindDuplicates(const RecordTable<AssetFields>& assets, bool byLumbreID) {
    struct KeyGroup {
        QUuid first, last;
        QString masterID;
        bool hasDifferentMasterIDs = false;
    };

    QHash<QString, KeyGroup> groups;
    assets.ForEach([&](const auto& asset) {
        const QString key = byLumbreID ? GetLumbreKey(Asset(asset)) : asset->MasterID;
        if (key.isEmpty())
            return;
        KeyGroup& group = groups[key];
        (group.first.isNull() ? group.first : group.last) = asset->ID;
        if (group.masterID.isEmpty())
            group.masterID = asset->MasterID;
        group.hasDifferentMasterIDs |= !asset->MasterID.isEmpty() && asset->MasterID != group.masterID;
    });
    QMap<QString, std::pair<QUuid, QUuid>> duplicates;
    for (const auto& [key, group] : groups.asKeyValueRange())
        if (!group.last.isNull() && !group.hasDifferentMasterIDs)
            duplicates[key] = {group.first, group.last};
    return duplicates;
}

/// True if the asset has edits or a new file that the portal lacks, or is in the upload queue. False for an asset that
/// is marked as deleted.
bool HasUnsentWork(const Asset& asset) {
    return !asset.IsDeleted() && (asset.StockDirty() || asset.ReImported() || asset.IsInQueue());
}

std::shared_ptr<Asset> MergeAssets(const Asset& keeper, const Asset& other) {
    const auto merged = std::make_shared<Asset>(keeper);
    merged->MergeToThis(other);
    // MergeToThis has also filled fields that the user emptied on purpose, so empty them again.
    merged->Change([&kept = keeper.Data()](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            if (kept.PortalState->IsEmptied(field.Def))
                field.Copy(kept, f);
    });
    // MergeToThis keeps the longer list, and so brings back keywords that the user has just removed. Restore the lists
    // if the user has edited the asset.
    if (HasUnsentWork(keeper))
        merged->Change([&kept = keeper.Data()](AssetFields& f) {
            f.TermRefs = kept.TermRefs;
            f.Keywords = kept.Keywords;
            // An asset that came from the portal has no releases in the catalogue. So an empty list doesn't mean that
            // the user has removed them.
            if (kept.ReleaseRefs->Count() > 0)
                f.ReleaseRefs = kept.ReleaseRefs;
            f.Set(AssetFlag::TPlusNominated, kept.Has(AssetFlag::TPlusNominated));
        });
    return merged;
}

} // namespace

Task<> DedupAssets(bool byLumbreID) {
    auto& assets = Dbs::Assets();
    const auto duplicates =
        co_await OnPool([all = assets.Values(), byLumbreID] { return FindDuplicates(all, byLumbreID); });
    if (!duplicates.isEmpty())
        VL::ReportAppEvent(AppEvent::DuplicateAssetsRemoved, nullptr,
                           (byLumbreID ? "By Lumbre ID: " : "By master ID: ") + duplicates.keys().join(','));
    TimeSlice timeSlice;
    for (const auto& [firstID, lastID] : duplicates) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        auto keeper = assets[firstID];
        auto other = assets[lastID];
        if (!keeper || !other || keeper->IsUploading() || other->IsUploading())
            continue;
        if (other->AddedAt() <= keeper->AddedAt())
            std::swap(keeper, other);
        if (HasUnsentWork(*other))
            std::swap(keeper, other);
        // After these swaps, `other` has unsent edits only if both assets do. Then keep both until the edits of one
        // have been sent.
        if (HasUnsentWork(*other))
            continue;
        assets.AddOrUpdate(MergeAssets(*keeper, *other), false);
        other->Delete();
    }
}

Task<> ResetNominationsAndPubStates() {
    using enum AssetFlag;
    TimeSlice timeSlice;
    for (const auto next = Dbs::Assets().MakeCursor(); const auto asset = next();) {
        const auto copy = std::make_shared<Asset>(*asset);
        copy->Change([&](AssetFields& f) {
            for (const AssetFlag flag : {PublishedQUARRIN, PublishedLUMBRE, PublishedValid})
                f.Set(flag, false);
            if (f.Has(TPlusNominated) && asset->StatusIsPastSubmit()) {
                f.Set(TPlusAccepted, false);
                f.Set(TPlusNominated, false);
            }
        });
        Dbs::Assets().AddOrUpdate(copy, false);
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
    }
}

} // namespace Velmora
