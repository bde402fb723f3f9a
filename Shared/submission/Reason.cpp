/*
 * Writes and reads the stored form of a reason, and gives a new reason a random ID. Reading takes
 * the fields in exactly the order in which they were written, so both functions must change
 * together.
 */
#include "submission/Reason.h"

namespace Velmora {

void ReasonFields::PersistData(BinaryWriter& to) const {
    to.WriteGuid(ID);
    to.WriteGuid(ReviewID);
    to.WriteEnum(Type);
    to.WriteString(KRTID);
    to.WriteString(Title);
    to.WriteString(Description);
    to.WriteNullableDateTime(CreatedAt);
    to.WriteNullableDateTime(UpdatedAt);
}

bool ReasonFields::UnpersistData(BinaryReader& from) {
    ID = from.ReadGuid();
    ReviewID = from.ReadGuid();
    Type = Enum<ReasonType>::CastOrDefault(from.ReadInt32(), ReasonType::Revision);
    KRTID = from.ReadString();
    Title = from.ReadString();
    Description = from.ReadString();
    CreatedAt = from.ReadNullableDateTime();
    UpdatedAt = from.ReadNullableDateTime();
    return true;
}

namespace {

std::shared_ptr<const ReasonFields> NewReasonFields() {
    auto fields = std::make_shared<ReasonFields>();
    // Set the ID here, because the record only gets a pointer to const fields.
    fields->ID = QUuid::createUuid();
    return fields;
}

} // namespace

Reason::Reason() : Record(NewReasonFields()) {}

} // namespace Velmora
