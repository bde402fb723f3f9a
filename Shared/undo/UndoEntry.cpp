#include "undo/UndoEntry.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Nouns.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "undo/UndoHandler.h"

#include <QLocale>

namespace Velmora {

namespace {

/// The asset as the catalogue has it now, if it may still be edited.
std::shared_ptr<Asset> FindEditable(const QUuid& id) {
    const auto asset = Dbs::Assets()[id];
    return asset && asset->AllowEdit() ? asset : nullptr;
}

QString CountedAssets(qsizetype count) {
    return Env::rsc(Phrase::NumberAndNoun, QLocale().toString(count),
                    Util::PlurifyLabel(int(count), Phrase::Asset, Phrase::Assets, true));
}

} // namespace

QString UndoEntry::Steps::TakeAll() const {
    for (size_t step = 0; step < count; ++step)
        take(step);
    return end();
}

UndoAssetsEntry::UndoAssetsEntry(const AssetList& assets) : madeAt_(Dbs::UndoHandler().Moment()) {
    // The edit before this one belongs to how they were.
    Dbs::UndoHandler().Finish();
    before_.reserve(assets.size());
    for (const auto& asset : assets)
        before_.emplace_back(*asset);
}

std::shared_ptr<Asset> UndoAssetsEntry::Store(Asset copy, std::optional<QUuid> changeID) const {
    if (UpdatesStatus())
        copy.SetStatus(copy.CalcStatusAfterEdit(EditsReleases()));
    return Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(copy), true, changeID);
}

auto UndoAssetsEntry::DoInSteps(std::optional<QUuid> changeID) -> Steps {
    // An edit that goes on with this one adds to what there is to take back.
    if (!isDone_)
        changedIDs_.clear();
    return {before_.size(), [this, changeID](size_t step) { DoOne(before_[step], changeID); },
            [this] {
                isDone_ = true;
                return description_ = TextOf(false);
            }};
}

void UndoAssetsEntry::DoOne(const Asset& before, std::optional<QUuid> changeID) {
    const auto asset = FindEditable(before.ID());
    if (!asset)
        return;
    Asset copy(*asset);
    if (!Apply(copy))
        return;
    copy.SetUpdatedAt(DateTime::Now());
    copy.SetStockDirty(true);
    PostDo(*Store(std::move(copy), changeID));
    changedIDs_.insert(before.ID());
}

auto UndoAssetsEntry::UndoInSteps() -> Steps {
    const auto restoredIDs = std::make_shared<QSet<QUuid>>();
    return {before_.size(),
            [this, restoredIDs](size_t step) {
                if (UndoOne(before_[step]))
                    restoredIDs->insert(before_[step].ID());
            },
            [this, restoredIDs] {
                isDone_ = false;
                changedIDs_ = *restoredIDs;
                if (DescribesUndo())
                    description_ = TextOf(true);
                return TextOf(true);
            }};
}

bool UndoAssetsEntry::UndoOne(const Asset& before) {
    const auto asset = FindEditable(before.ID());
    if (!asset)
        return false;
    Asset copy(*asset);
    const bool changed = Restore(copy, before);
    // When the portal has got the edit, or is getting it just now, it has to be sent the old value again.
    copy.SetStockDirty(before.StockDirty() || Dbs::UndoHandler().WasSentSince(madeAt_, before.ID()));
    if (!changed) {
        asset->SetCoreStockDirty(copy.StockDirty());
        return false;
    }
    copy.SetUpdatedAt(before.UpdatedAt());
    PostUndo(*Store(std::move(copy), {}));
    return true;
}

QString UndoAssetsEntry::FieldText(bool undone, QString label) const {
    // Not an abbreviation.
    if (label.size() > 1 && label[1].isLower() && !NounsKeepTheirCapital())
        label[0] = label[0].toLower();
    return Env::rsc(undone ? Phrase::RestoredField : Phrase::ChangedField, label, CountedAssets(changedIDs_.size()));
}

QString UndoAssetsEntry::ShareText(Phrase phrase) const {
    return Env::rsc(phrase, changedIDs_.size(), CountedAssets(qsizetype(before_.size())));
}

bool UndoAssetsEntry::HasSameAssets(const UndoAssetsEntry& other) const {
    return std::ranges::equal(before_, other.before_, {}, &Asset::ID, &Asset::ID);
}

} // namespace Velmora
