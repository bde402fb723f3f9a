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

/// Whether the model's looks were changed digitally. Mind that yes is 0.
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
    /// Where the document came from.
    QString FilePath;
    QString Name;
    ReleaseGender Gender = ReleaseGender::NotGiven;
    ReleaseEnhanced Enhanced = ReleaseEnhanced::NotAnswered;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    std::optional<DateTime> BirthDate;
    std::optional<DateTime> ShootDate;
    /// MD5 of the document, and of the scaled picture that is uploaded. Empty when not known.
    QByteArray FileHash;
    QByteArray ScaledFileHash;
    /// Stored indexes of the ethnicity table (see Ethnicity.h).
    std::vector<qint32> Ethnicities;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ReleaseFields&) const = default;
};

/// A signed document that allows the use of assets: by the person or for the property that they show.
class Release : public Record<ReleaseFields> {
public:
    /// A new release, made now.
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

    /// The assets of the catalogue that it covers.
    int LiveUseCount() const;

    // Texts for the user

    QString TypeStr() const { return TypeAsStr(Type()); }

    QString GenderStr() const { return GenderAsStr(Gender()); }

    QString EnhancedStr() const { return EnhancedAsStr(Enhanced()); }

    QString ErrorCountStr() const;

    bool EnhancedAsBool() const { return Enhanced() == ReleaseEnhanced::Yes; }

    static QString TypeAsStr(ReleaseType type);
    static QString GenderAsStr(ReleaseGender gender);
    static QString EnhancedAsStr(ReleaseEnhanced enhanced);

    /// Of a release that all, none or some of several assets have.
    static QString SelectedAsStr(std::optional<bool> selected);

    bool PassesFilter(const FilterData& filter) const;

    // Its files

    QString FileName() const;
    QString GetImagePath(ImgSize size) const;

    QString LargeThumbFilePath() const { return GetImagePath(ImgSize::Large); }

    bool ThumbsExist() const;

    /// The copy of the document itself, which only a PDF has.
    QString DocumentPath() const;

    /// What the portal gets: the document if it is a PDF, else the picture of it. When those copies are lost, it is the
    /// file that they were made from.
    QString UploadPath() const;
    QString MimeType() const;

    /// The name under which the portal gets the file. It stays the same as long as the document and what is said about
    /// the model do, since that is how a release is known there: never change how it is made.
    QString GetFilenameForKRT() const;

    /// Any thread may call it.
    void DeletePictures() const;

    /// Deletes it with its pictures, and takes it off all assets. The document stays where it came from.
    Task<> Delete();

    /// Where the portal keeps the document, once it has told. It is not stored, and AddOrUpdate doesn't pass it on.
    QString StorageURL = {};
};

} // namespace Velmora
