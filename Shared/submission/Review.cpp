/*
 * Saves and loads the fields of a review, resolves its IDs to the batch, assets and reasons, and
 * removes one asset or the whole review. The record holds only IDs, so the accessors look the
 * objects up in Dbs on each call. What the catalogue lacks comes back as null, is left out of a
 * list or is shown as a placeholder.
 */
#include "submission/Review.h"

#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "media/Img.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"

namespace Velmora {

// The order of these writes is the file format. UnpersistData has to read the same fields in the
// same order, with the number of assets before their IDs.
void ReviewFields::PersistData(BinaryWriter& to) const {
    to.WriteGuid(ID);
    to.WriteString(KRTID);
    to.WriteGuid(BatchID);
    to.WriteEnum(Status);
    to.WriteString(Note);
    to.WriteNullableDateTime(UpdatedAt);
    to.WriteInt32(qint32(AssetIDs.size()));
    for (const QUuid& asset : AssetIDs)
        to.WriteGuid(asset);
}

bool ReviewFields::UnpersistData(BinaryReader& from) {
    ID = from.ReadGuid();
    KRTID = from.ReadString();
    BatchID = from.ReadGuid();
    // A stored number that is no member of ReviewStatus falls back to InReview, which is also the
    // default of a new review.
    Status = Enum<ReviewStatus>::CastOrDefault(from.ReadInt32(), ReviewStatus::InReview);
    Note = from.ReadString();
    UpdatedAt = from.ReadNullableDateTime();
    AssetIDs.resize(from.ReadCount(16));
    for (QUuid& asset : AssetIDs)
        asset = from.ReadGuid();
    return true;
}

namespace {

// Record takes the fields as const, so the ID has to be set before they are handed over.
std::shared_ptr<const ReviewFields> NewReviewFields() {
    auto fields = std::make_shared<ReviewFields>();
    fields->ID = QUuid::createUuid();
    return fields;
}

} // namespace

Review::Review() : Record(NewReviewFields()) {}

std::shared_ptr<Batch> Review::Batch() const {
    return Dbs::Batches()[BatchID()];
}

std::vector<std::shared_ptr<Asset>> Review::Assets() const {
    std::vector<std::shared_ptr<Asset>> assets;
    for (const QUuid& id : AssetIDs())
        if (auto asset = Dbs::Assets()[id])
            assets.push_back(std::move(asset));
    return assets;
}

std::shared_ptr<Asset> Review::FirstAsset() const {
    return Dbs::Assets()[FirstAssetID()];
}

std::vector<std::shared_ptr<Reason>> Review::ReasonList() const {
    auto reasons = Dbs::Reasons().GetForReview(ID());
    // A reason without a date is sorted by a default DateTime. Reasons with equal dates keep their
    // order.
    std::ranges::stable_sort(reasons, {}, [](const auto& reason) { return reason->UpdatedAt().value_or(DateTime()); });
    return reasons;
}

QString Review::BatchName() const {
    const auto batch = Batch();
    return batch ? batch->Name() : Literals::MissingValue.toString();
}

QString Review::BatchKRTID() const {
    const auto batch = Batch();
    return batch ? batch->KRTID() : Literals::MissingValue.toString();
}

QString Review::LargeThumbFilePath() const {
    return FirstAsset() ? Img::GetFilePathForImage(ImgSize::Large, FirstAssetID(), ImgType::jpg) : QString();
}

QString Review::StatusAsStr(ReviewStatus status) {
    // Without a default label, the compiler can warn when a new status isn't handled here. Unknown
    // leaves the switch and gets the placeholder.
    switch (status) {
    case ReviewStatus::Accepted:
        return Env::rsc(Phrase::Accepted);
    case ReviewStatus::ToRevise:
        return Env::rsc(Phrase::ReviewToRevise);
    case ReviewStatus::InReview:
        return Env::rsc(Phrase::Review);
    case ReviewStatus::Rejected:
        return Env::rsc(Phrase::Rejected);
    case ReviewStatus::Unknown:
        break;
    }
    return Literals::MissingValue.toString();
}

bool Review::PassesFilter(const FilterData& filter) const {
    const auto batch = Batch();
    // A review whose batch is missing can't be compared with the active batch. It passes whatever
    // the filter contains.
    if (!batch)
        return true;
    return (!filter.ActiveBatch || filter.ActiveBatch == batch)
           && filter.FindsAllWords([&](const QString& word) { return filter.StringContains(Note(), word); });
}

void Review::RemoveAsset(const QUuid& assetID) {
    const auto found = std::ranges::find(AssetIDs(), assetID);
    if (found == AssetIDs().end())
        return;
    if (AssetIDs().size() == 1)
        return Delete();
    const auto copy = std::make_shared<Review>(*this);
    // `found` points into this review's list and is no valid iterator for the copy's, so the
    // position is passed instead. Removing B from [A, B, C] erases index 1 and leaves [A, C] in
    // the portal's order.
    copy->Change(
        [index = found - AssetIDs().begin()](ReviewFields& f) { f.AssetIDs.erase(f.AssetIDs.begin() + index); });
    Dbs::Reviews().AddOrUpdate(copy);
}

// The reasons go first, so that none is left referring to a removed review.
void Review::Delete() {
    for (const auto& reason : ReasonList())
        Dbs::Reasons().Remove(reason);
    // This object may be an edited copy, so the stored review is looked up by ID. If there is
    // none, no removal is reported.
    if (const auto stored = Dbs::Reviews()[ID()])
        Dbs::Reviews().Remove(stored);
}

} // namespace Velmora
