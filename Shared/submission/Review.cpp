#include "submission/Review.h"

namespace Velmora {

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
    Status = Enum<ReviewStatus>::CastOrDefault(from.ReadInt32(), ReviewStatus::InReview);
    Note = from.ReadString();
    UpdatedAt = from.ReadNullableDateTime();
    AssetIDs.resize(from.ReadCount(16));
    for (QUuid& asset : AssetIDs)
        asset = from.ReadGuid();
    return true;
}

namespace {

std::shared_ptr<const ReviewFields> NewReviewFields() {
    auto fields = std::make_shared<ReviewFields>();
    fields->ID = QUuid::createUuid();
    return fields;
}

} // namespace

Review::Review() : Record(NewReviewFields()) {}

} // namespace Velmora
