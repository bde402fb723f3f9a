#include "sync/CatalogueCleanup.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/PortalFields.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"

namespace Velmora {

namespace {

/// Of a photo and a video with the same number at the second brand, each has its own.
QString GetLumbreKey(const Asset& asset) {
    const QString number = asset.LumbreIDStr();
    return asset.AssetMediaType() == MediaType::Video && !number.isEmpty() ? number + " (video)" : number;
}

/// The first and the last asset of each key that several have. Two with different master IDs are never the same.
QMap<QString, std::pair<QUuid, QUuid>> FindDuplicates(const RecordTable<AssetFields>& assets, bool byLumbreID) {
    struct Met {
        QUuid first, last;
        QString masterID;
        bool areDifferent = false;
    };

    QHash<QString, Met> all;
    assets.ForEach([&](const auto& asset) {
        const QString key = byLumbreID ? GetLumbreKey(Asset(asset)) : asset->MasterID;
        if (key.isEmpty())
            return;
        Met& met = all[key];
        (met.first.isNull() ? met.first : met.last) = asset->ID;
        if (met.masterID.isEmpty())
            met.masterID = asset->MasterID;
        met.areDifferent |= !asset->MasterID.isEmpty() && asset->MasterID != met.masterID;
    });
    QMap<QString, std::pair<QUuid, QUuid>> twins;
    for (const auto& [key, met] : all.asKeyValueRange())
        if (!met.last.isNull() && !met.areDifferent)
            twins[key] = {met.first, met.last};
    return twins;
}

/// Whether it holds something of the user's that the portal has yet to get.
bool HasUnsentWork(const Asset& asset) {
    return !asset.IsDeleted() && (asset.StockDirty() || asset.ReImported() || asset.IsInQueue());
}

std::shared_ptr<Asset> MergeAssets(const Asset& keeper, const Asset& other) {
    const auto merged = std::make_shared<Asset>(keeper);
    merged->MergeToThis(other);
    merged->Change([&own = keeper.Data()](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            if (own.PortalState->IsEmptied(field.Def))
                field.Copy(own, f);
    });
    // A merge prefers the longer list, which would bring back what the user has just taken out.
    if (HasUnsentWork(keeper))
        merged->Change([&own = keeper.Data()](AssetFields& f) {
            f.TermRefs = own.TermRefs;
            f.Keywords = own.Keywords;
            // A record that came from the portal has never known them.
            if (own.ReleaseRefs->Count() > 0)
                f.ReleaseRefs = own.ReleaseRefs;
            f.Set(AssetFlag::TPlusNominated, own.Has(AssetFlag::TPlusNominated));
        });
    return merged;
}

} // namespace

Task<> DedupAssets(bool byLumbreID) {
    auto& assets = Dbs::Assets();
    const auto twins = co_await OnPool([all = assets.Values(), byLumbreID] { return FindDuplicates(all, byLumbreID); });
    if (!twins.isEmpty())
        VL::ReportAppEvent(AppEvent::DuplicateAssetsRemoved, nullptr,
                           (byLumbreID ? "By Lumbre ID: " : "By master ID: ") + twins.keys().join(','));
    TimeSlice turns;
    for (const auto& [firstID, lastID] : twins) {
        if (turns.IsOver())
            co_await turns.YieldAsync();
        auto keeper = assets[firstID];
        auto other = assets[lastID];
        if (!keeper || !other || keeper->IsUploading() || other->IsUploading())
            continue;
        if (other->AddedAt() <= keeper->AddedAt())
            std::swap(keeper, other);
        if (HasUnsentWork(*other))
            std::swap(keeper, other);
        // Both were worked on: they stay apart until the work of one has been sent.
        if (HasUnsentWork(*other))
            continue;
        assets.AddOrUpdate(MergeAssets(*keeper, *other), false);
        other->Delete();
    }
}

Task<> ResetNominationsAndPubStates() {
    using enum AssetFlag;
    TimeSlice turns;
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
        if (turns.IsOver())
            co_await turns.YieldAsync();
    }
}

} // namespace Velmora
