#pragma once

#include "media/Img.h"
#include "store/PersistableRootCollection.h"
#include "submission/ReleaseErrors.h"

namespace Velmora {

class FilterData;

enum class ReleaseType { Model = 0, Property = 1 };

template <>
inline constexpr auto EnumMembers<ReleaseType> = EnumTable<ReleaseType>({
    {ReleaseType::Model, u"Model"},
    {ReleaseType::Property, u"Property"},
});

enum class ReleaseGender {
    NotGiven = -1,
    Male = 0,
    Female = 1,
    NonBinary = 2,
    TransgenderMan = 3,
    TransgenderWoman = 4,
    GenderFluid = 5,
    Other = 6,
    PreferNotToSay = 7,
};

template <>
inline constexpr auto EnumMembers<ReleaseGender> = EnumTable<ReleaseGender>({
    {ReleaseGender::NotGiven, u"NotGiven"},
    {ReleaseGender::Male, u"Male"},
    {ReleaseGender::Female, u"Female"},
    {ReleaseGender::NonBinary, u"NonBinary"},
    {ReleaseGender::TransgenderMan, u"TransgenderMan"},
    {ReleaseGender::TransgenderWoman, u"TransgenderWoman"},
    {ReleaseGender::GenderFluid, u"GenderFluid"},
    {ReleaseGender::Other, u"Other"},
    {ReleaseGender::PreferNotToSay, u"PreferNotToSay"},
});

/// Says whether the appearance of the photographed person was changed digitally. Beware: Yes is 0.
enum class ReleaseEnhanced { NotAnswered = -1, Yes = 0, No = 1 };

template <>
inline constexpr auto EnumMembers<ReleaseEnhanced> = EnumTable<ReleaseEnhanced>({
    {ReleaseEnhanced::NotAnswered, u"NotAnswered"},
    {ReleaseEnhanced::Yes, u"Yes"},
    {ReleaseEnhanced::No, u"No"},
});

struct ReleaseFields : PersistableObject {
    QUuid ID;
    ReleaseType Type = ReleaseType::Model;
    /// The file from which the user has added the document.
    QString FilePath;
    QString Name;
    ReleaseGender Gender = ReleaseGender::NotGiven;
    ReleaseEnhanced Enhanced = ReleaseEnhanced::NotAnswered;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    std::optional<DateTime> BirthDate;
    std::optional<DateTime> ShootDate;
    /// The MD5 digests of the document and of the scaled picture that is made from it. Empty if not known.
    QByteArray FileHash;
    QByteArray ScaledFileHash;
    /// The Ethnicity::DbsIdx of each ethnicity of the photographed person.
    std::vector<qint32> Ethnicities;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ReleaseFields&) const = default;
};

/// A signed document in which a person or an owner allows the use of an asset.
class Release : public Record<ReleaseFields> {
public:
    /// Creates a release with a new ID. AddedAt is the current time.
    Release();
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    ReleaseType Type() const { return Data().Type; }

    QString FilePath() const { return Data().FilePath; }

    QString Name() const { return Data().Name; }

    ReleaseGender Gender() const { return Data().Gender; }

    ReleaseEnhanced Enhanced() const { return Data().Enhanced; }

    std::optional<DateTime> BirthDate() const { return Data().BirthDate; }

    ReleaseErrors Errors() const { return {Type(), BirthDate(), Enhanced()}; }

    int ErrorCount() const { return Errors().ErrorCount(); }

    /// Returns how many assets have this release.
    int LiveUseCount() const;

    // For lists and forms

    QString TypeStr() const { return TypeAsStr(Type()); }

    QString GenderStr() const { return GenderAsStr(Gender()); }

    QString EnhancedStr() const { return EnhancedAsStr(Enhanced()); }

    QString ErrorCountStr() const;

    bool EnhancedAsBool() const { return Enhanced() == ReleaseEnhanced::Yes; }

    static QString TypeAsStr(ReleaseType type);
    static QString GenderAsStr(ReleaseGender gender);
    static QString EnhancedAsStr(ReleaseEnhanced enhanced);

    /// Returns a text that says whether all, none or some of several assets have a release. `selected` is empty for
    /// "some". So far, nothing uses this.
    static QString SelectedAsStr(std::optional<bool> selected);

    bool PassesFilter(const FilterData& filter) const;

    // The release's files

    QString FileName() const;
    QString GetImagePath(ImgSize size) const;

    QString LargeThumbFilePath() const { return GetImagePath(ImgSize::Large); }

    bool ThumbsExist() const;

    /// Returns the path of the program's own copy of the document. Only a PDF document has such a copy.
    QString DocumentPath() const;

    /// Returns the file that is uploaded: the copy of a PDF document, or else the scaled picture. If both are missing,
    /// returns the file from which the user has added the document.
    QString GetPathOfFileToUpload() const;
    QString MimeType() const;

    /// Returns the release's file name on the portal. It is made from the document and the data of the photographed
    /// person. Never change how it is made: the program recognises its uploaded releases by this name, and would upload
    /// all of them again.
    QString GetFilenameForKRT() const;

    /// Deletes the pictures of the release and the copy of its document. Can be called on any thread.
    void DeleteCachedFiles() const;

    /// Deletes the release with its pictures, and removes it from all assets. The file from which the user has added
    /// the document stays.
    Task<> Delete();

    /// The address of the document on the portal. Empty until a sync has fetched it. It isn't stored, and
    /// Releases::AddOrUpdate doesn't copy it.
    QString StorageURL = {};
};

} // namespace Velmora
