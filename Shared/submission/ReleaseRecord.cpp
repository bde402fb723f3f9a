#include "submission/Release.h"

namespace Velmora {

void ReleaseFields::PersistData(BinaryWriter& to) const {
    to.WriteGuid(ID);
    // Older versions of the program stored two more fields here. Fill their places with empty values.
    to.WriteString(u"");
    to.WriteGuid({});
    to.WriteEnum(Type);
    to.WriteString(FilePath);
    to.WriteString(Name);
    to.WriteEnum(Gender);
    to.WriteDateTime(AddedAt);
    to.WriteNullableDateTime(UpdatedAt);
    to.WriteNullableDateTime(BirthDate);
    to.WriteNullableDateTime(ShootDate);
    to.WriteInt32(qint32(Ethnicities.size()));
    for (const qint32 ethnicity : Ethnicities)
        to.WriteInt32(ethnicity);
    to.WriteBytes(FileHash);
    to.WriteBytes(ScaledFileHash);
    to.WriteEnum(Enhanced);
}

bool ReleaseFields::UnpersistData(BinaryReader& from) {
    ID = from.ReadGuid();
    from.ReadString();
    from.ReadGuid();
    Type = Enum<ReleaseType>::CastOrDefault(from.ReadInt32(), ReleaseType::Model);
    FilePath = from.ReadString();
    Name = from.ReadString();
    Gender = Enum<ReleaseGender>::CastOrDefault(from.ReadInt32(), ReleaseGender::NotGiven);
    AddedAt = from.ReadDateTime();
    UpdatedAt = from.ReadNullableDateTime();
    BirthDate = from.ReadNullableDateTime();
    ShootDate = from.ReadNullableDateTime();
    Ethnicities.resize(from.ReadCount(4));
    for (qint32& ethnicity : Ethnicities)
        ethnicity = from.ReadInt32();
    if (from.MinorVersion() >= 1) {
        FileHash = from.ReadBytes();
        ScaledFileHash = from.ReadBytes();
    }
    // Older versions didn't ask whether the appearance of the photographed person was changed digitally. Read "No" for
    // their releases, or they would all have an error now.
    Enhanced = from.MinorVersion() >= 35
                   ? Enum<ReleaseEnhanced>::CastOrDefault(from.ReadInt32(), ReleaseEnhanced::NotAnswered)
                   : ReleaseEnhanced::No;
    return true;
}

} // namespace Velmora
