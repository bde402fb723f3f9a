#include "undo/UndoEntry.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

/// The asset as the catalogue has it now, if it may still be edited.
std::shared_ptr<Asset> FindEditable(const QUuid& id) {
    const auto asset = Dbs::Assets()[id];
    return asset && asset->AllowEdit() ? asset : nullptr;
}

std::shared_ptr<Asset> Store(Asset copy, bool releasesChanged, std::optional<QUuid> changeID) {
    copy.SetStatus(copy.CalcStatusAfterEdit(releasesChanged));
    return Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(copy), true, changeID);
}

} // namespace

UndoAssetsEntry::UndoAssetsEntry(const AssetList& assets) {
    before_.reserve(assets.size());
    for (const auto& asset : assets)
        before_.emplace_back(*asset);
}

QString UndoAssetsEntry::Do(std::optional<QUuid> changeID) {
    changedIDs_.clear();
    for (const Asset& before : before_) {
        const auto asset = FindEditable(before.ID());
        if (!asset)
            continue;
        Asset copy(*asset);
        if (!Apply(copy))
            continue;
        copy.SetUpdatedAt(DateTime::Now());
        copy.SetStockDirty(true);
        PostDo(*Store(std::move(copy), EditsReleases(), changeID));
        changedIDs_.insert(before.ID());
    }
    description_ = TextOf(false);
    return description_;
}

QString UndoAssetsEntry::Undo() {
    for (const Asset& before : before_) {
        const auto asset = FindEditable(before.ID());
        if (!asset)
            continue;
        // When the portal got the edit meanwhile, it has to get the old value again.
        auto& sent = Dbs::UndoHandler().SentAssets();
        if (changedIDs_.contains(before.ID()) && !asset->StockDirty())
            sent.insert(before.ID());
        Asset copy(*asset);
        const bool changed = Restore(copy, before);
        copy.SetStockDirty(before.StockDirty() || sent.contains(before.ID()));
        if (!changed) {
            asset->SetCoreStockDirty(copy.StockDirty());
            continue;
        }
        copy.SetUpdatedAt(before.UpdatedAt());
        PostUndo(*Store(std::move(copy), EditsReleases(), {}));
    }
    return TextOf(true);
}

bool UndoAssetsEntry::HasSameAssets(const UndoAssetsEntry& other) const {
    return std::ranges::equal(before_, other.before_, {}, &Asset::ID, &Asset::ID);
}

} // namespace Velmora
