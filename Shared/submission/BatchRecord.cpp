/*
 * Stores a batch as a plain sequence of binary values and reads it back. The values carry no
 * names, so both methods must treat the same fields in the same order. Fields that came later
 * stand at the end, and the reader asks for the minor version before it takes them.
 */
#include "submission/Batch.h"

namespace Velmora {

void BatchFields::PersistData(BinaryWriter& to) const {
    to.WriteGuid(ID);
    to.WriteString(KRTID);
    to.WriteEnum(Type);
    to.WriteEnum(Status);
    to.WriteString(Name);
    to.WriteString(Note);
    to.WriteString(BriefID);
    to.WriteString(EventID);
    to.WriteInt32(AssetCount);
    to.WriteInt32(PendingCount);
    to.WriteInt32(ReviewedCount);
    to.WriteInt32(RevisableCount);
    to.WriteDateTime(AddedAt);
    to.WriteNullableDateTime(UpdatedAt);
    to.WriteNullableDateTime(KRTCreatedAt);
    to.WriteNullableDateTime(KRTUpdatedAt);
    to.WriteNullableDateTime(KRTLastSubmittedAt);
    to.WriteNullableDateTime(KRTLastContributionSubmittedAt);
    to.WriteInt32(SubmittedCount);
    to.WriteInt32(Flags);
    to.WriteInt32(UpdateFailCount);
    to.WriteEnum(EventType);
    to.WriteInt32(LeftAloneCount);
    PortalVersion.Write(to);
    UnconfirmedVersion.Write(to);
    // The reader needs the number of pairs first, to know where the map ends.
    to.WriteInt32(qint32(BegunReleases.size()));
    for (const auto& [name, id] : BegunReleases.asKeyValueRange()) {
        to.WriteString(name);
        to.WriteString(id);
    }
}

bool BatchFields::UnpersistData(BinaryReader& from) {
    ID = from.ReadGuid();
    KRTID = from.ReadString();
    // A number that BatchType doesn't know becomes Photo, so the rest of the batch can still be
    // read.
    Type = Enum<BatchType>::CastOrDefault(from.ReadInt32(), BatchType::Photo);
    Status = Enum<BatchStatus>::CastOrDefault(from.ReadInt32(), BatchStatus::New);
    Name = from.ReadString();
    Note = from.ReadString();
    BriefID = from.ReadString();
    EventID = from.ReadString();
    AssetCount = from.ReadInt32();
    PendingCount = from.ReadInt32();
    ReviewedCount = from.ReadInt32();
    RevisableCount = from.ReadInt32();
    AddedAt = from.ReadDateTime();
    UpdatedAt = from.ReadNullableDateTime();
    KRTCreatedAt = from.ReadNullableDateTime();
    KRTUpdatedAt = from.ReadNullableDateTime();
    KRTLastSubmittedAt = from.ReadNullableDateTime();
    KRTLastContributionSubmittedAt = from.ReadNullableDateTime();
    // Data with a lower minor version doesn't contain the field. With version 30, for example,
    // reading ends after UpdateFailCount, and the later fields keep the values they had.
    if (from.MinorVersion() >= 11)
        SubmittedCount = from.ReadInt32();
    if (from.MinorVersion() >= 22) {
        Flags = from.ReadInt32();
        UpdateFailCount = from.ReadInt32();
    }
    if (from.MinorVersion() >= 32)
        EventType = Enum<BatchEventType>::CastOrDefault(from.ReadInt32(), BatchEventType::None);
    if (from.MinorVersion() >= 40)
        LeftAloneCount = from.ReadInt32();
    if (from.MinorVersion() >= 41) {
        PortalVersion.Read(from);
        UnconfirmedVersion.Read(from);
        for (qint32 count = from.ReadCount(2); count > 0; --count) {
            // Read the name in its own statement. In a single assignment, C++ would evaluate the
            // right side first and so swap name and ID.
            const QString name = from.ReadString();
            BegunReleases[name] = from.ReadString();
        }
    }
    return true;
}

} // namespace Velmora
