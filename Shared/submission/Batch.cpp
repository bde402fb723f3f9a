/*
 * Keeps a batch's editable fields in step with the portal and tracks which assets belong to it. An
 * edit passes through TrackEditForPortal, which keeps the portal's earlier values as
 * PortalVersion. UnconfirmedVersion holds what was last sent, and IsUnsent compares the current
 * values with both to tell unsent edits from settled fields. The assets are known only by ID and
 * are looked up in the catalogue when needed. They live in the object itself, outside the fields
 * that Change edits.
 */
#include "submission/Batch.h"

#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "media/Img.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/Releases.h"

#include <QLocale>
#include <QStringBuilder>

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

void Batch::SetStockDirtyAndFailCount(bool dirty) {
    Change([&](BatchFields& f) {
        f.Flags = dirty ? f.Flags | BatchFields::StockDirtyFlag : f.Flags & ~BatchFields::StockDirtyFlag;
        f.UpdateFailCount = 0;
        if (!dirty)
            f.PortalVersion = f.UnconfirmedVersion = {};
    });
}

bool Batch::HasSameSyncedFields(const Batch& other) const {
    return std::apply([&](auto... field) { return ((Data().*field == other.Data().*field) && ...); }, SyncedFields);
}

// Each snapshot is itself a BatchFields. If it kept its own snapshots, every further one would
// carry all earlier ones along.
RecordSnapshot<BatchFields> Batch::CopyWithoutSnapshots(const Batch& batch) {
    const auto copy = std::make_shared<BatchFields>(batch.Data());
    copy->PortalVersion = copy->UnconfirmedVersion = {};
    return std::shared_ptr<const BatchFields>(copy);
}

void Batch::TrackEditForPortal(const Batch& before) {
    // A change to any other field, such as the type, leaves the mark, the snapshots and
    // UpdateFailCount as they are.
    if (HasSameSyncedFields(before))
        return;
    // Only a batch without unsent edits still has the portal's values, so a second edit must not
    // replace PortalVersion. If the name goes from A to B and back to A, PortalVersion stays A, no
    // field is unsent, and the mark is cleared. If B was sent in between, UnconfirmedVersion is B,
    // so A counts as unsent.
    if (!before.StockDirty())
        Change([&](BatchFields& f) { f.PortalVersion = CopyWithoutSnapshots(before); });
    const bool isEdited = std::apply([&](auto... field) { return (IsUnsent(field) || ...); }, SyncedFields);
    SetStockDirtyAndFailCount(isEdited);
}

void Batch::StoreSnapshotBeforePortalWrite() {
    // Without PortalVersion there is no earlier value to compare with, so nothing is stored. The
    // copy is made before Change runs.
    if (Data().PortalVersion)
        Change([sent = CopyWithoutSnapshots(*this)](BatchFields& f) { f.UnconfirmedVersion = sent; });
}

void Batch::StorePortalSnapshotForComparison(const Batch& portalVersion) {
    Change([&](BatchFields& f) {
        f.PortalVersion = CopyWithoutSnapshots(portalVersion);
        f.UnconfirmedVersion = {};
    });
    // If B was sent and the user has typed C meanwhile, PortalVersion is now B, the name differs,
    // and the mark stays as it was. If all fields agree, this call clears both snapshots again.
    if (HasSameSyncedFields(portalVersion))
        SetStockDirtyAndFailCount(false);
}

void Batch::MergePortalChanges(const Batch& portalVersion) {
    // StockDirty and IsUnsent are asked of this copy, so their answers rest on the values from
    // before the merge.
    const Batch before(*this);
    const auto mergeField = [&](BatchFields& f, auto field) {
        // True if the program has sent the user's value, and the portal no longer has its value from before
        // (PortalVersion). The portal then has either the one that was sent, or a newer one from the web site.
        const bool wasReplaced = f.PortalVersion && f.UnconfirmedVersion && (*f.UnconfirmedVersion).*field == f.*field
                                 && !((*f.PortalVersion).*field == portalVersion.Data().*field);
        // Say the portal had A and the user entered B. If B was never sent, it stays, even if the
        // portal now has C. If B was sent and the portal has C, C is taken. If the portal still
        // has A, B stays and remains unsent.
        if (!before.StockDirty() || !before.IsUnsent(field) || wasReplaced)
            f.*field = portalVersion.Data().*field;
    };
    Change([&](BatchFields& f) { std::apply([&](auto... field) { (mergeField(f, field), ...); }, SyncedFields); });
    // Without PortalVersion and UnconfirmedVersion, the program can't tell which fields the user has edited. If it now
    // stored the portal's values as PortalVersion, a field that is empty here would look as if the user had cleared it.
    // The program would then clear it on the portal, too.
    if (Data().PortalVersion || Data().UnconfirmedVersion)
        StorePortalSnapshotForComparison(portalVersion);
}

void Batch::SetBriefOrEventID(const QString& id) {
    // One of the two IDs is always cleared, so a batch whose type has changed doesn't keep the ID
    // of the other kind.
    Change([&](BatchFields& f) {
        f.EventID = IsEditorialFromType(f.Type) ? id : QString();
        f.BriefID = IsEditorialFromType(f.Type) ? QString() : id;
    });
}

std::shared_ptr<Brief> Batch::Brief() const {
    return Dbs::Briefs().GetForMEID(BriefOrEventID());
}

std::shared_ptr<Batch> Batch::PrepareBatch(const std::shared_ptr<Batch>& batch,
                                           const std::shared_ptr<Velmora::Brief>& brief, MediaType type) {
    if (batch)
        return std::make_shared<Batch>(*batch);
    const auto newBatch = std::make_shared<Batch>();
    const auto latest = Dbs::Batches().GetMostRecent();
    newBatch->Change([&](BatchFields& f) {
        if (brief) {
            f.Flags |= BatchFields::LockedToBriefFlag;
            f.BriefID = brief->Data().MEID;
            f.Name = Dbs::Batches().MakeUniqueName(brief->SuggestedBatchName());
            f.Type = TypeForMediaType(type);
        } else if (latest) {
            // With neither a brief nor an earlier batch, the type stays Photo, the default in
            // BatchFields.
            f.Type = latest->Type();
        }
    });
    return newBatch;
}

std::vector<std::shared_ptr<Asset>> Batch::Assets() const {
    const auto& catalogue = Dbs::Assets();
    std::vector<std::shared_ptr<Asset>> assets;
    // IDs that the catalogue doesn't know are skipped, so the result can be shorter than
    // LocalAssetCount. The set has no fixed order, and neither has the result.
    assets.reserve(assetIDs_.size());
    for (const QUuid& id : assetIDs_)
        if (auto asset = catalogue[id])
            assets.push_back(std::move(asset));
    return assets;
}

std::shared_ptr<Asset> Batch::FirstAsset() const {
    return Dbs::Assets()[firstAssetID_];
}

std::vector<std::shared_ptr<Release>> Batch::Releases() const {
    return Dbs::Releases().GetForBatch(ID());
}

void Batch::AddAsset(const QUuid& assetID, bool quiet) {
    // This check must come before the insertion, after which the set is never empty.
    if (assetIDs_.isEmpty())
        firstAssetID_ = assetID;
    assetIDs_.insert(assetID);
    if (!quiet)
        NotifyAssetsChanged();
}

void Batch::RemoveAsset(const QUuid& assetID) {
    assetIDs_.remove(assetID);
    // The asset has already left the set, so it can't be chosen again. Which of the others follows
    // is arbitrary.
    if (firstAssetID_ == assetID)
        firstAssetID_ = assetIDs_.isEmpty() ? QUuid() : *assetIDs_.cbegin();
    NotifyAssetsChanged();
}

void Batch::SetAssets(QSet<QUuid> assetIDs, const QUuid& coverAssetID) {
    assetIDs_ = std::move(assetIDs);
    firstAssetID_ = coverAssetID;
}

void Batch::NotifyAssetsChanged() {
    auto& batches = Dbs::Batches();
    // Notifies only if the collection has a batch with this ID, which isn't so for a new batch
    // that the user hasn't confirmed.
    if (const auto stored = batches[ID()])
        batches.NotifyItemChanged(stored, false);
}

int Batch::MaxAssetCount() const {
    constexpr int DefaultMax = 100;
    const auto& rules = Dbs::Admin().Data().FieldRestrictions.ByType;
    const auto found = rules.find(Asset::AssetAPITypeForType(Asset::TypeForBatchType(Type())));
    // A missing rule or a limit of 0 or less means 100.
    return found == rules.end() || found->second.MaxBatchSize <= 0 ? DefaultMax : found->second.MaxBatchSize;
}

int Batch::VirtualAssetCount() const {
    return Data().AssetCount + int(std::ranges::count_if(Assets(), &Asset::TakesUpVirtualSlot));
}

QString Batch::WarningInsufficientSlots() const {
    const int taken = VirtualAssetCount(), slots = MaxAssetCount();
    // The numbers are capped for display: with 103 taken of 100, the text gets 100, 100 and 0 free
    // places.
    return Env::rsc(Phrase::BatchPlacesTaken, Name(), std::min(taken, slots), slots, std::max(slots - taken, 0));
}

QString Batch::LargeThumbFilePath() const {
    const auto first = FirstAsset();
    return first ? Img::GetFilePathForImage(ImgSize::Large, first->ID(), ImgType::jpg) : QString();
}

QString Batch::DefaultName() const {
    return TypeStr() + ' ' + QLocale().toString(DateTime::Today().Date(), QLocale::ShortFormat);
}

QString Batch::NameWithCount() const {
    return Name() % Literals::OpeningBracket % QString::number(LocalAssetCount()) % Literals::ClosingBracket;
}

} // namespace Velmora
