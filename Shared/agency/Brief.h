#pragma once

#include "catalogue/AssetEnums.h"
#include "catalogue/Keywords.h"
#include "media/Img.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

class FilterData;

enum class BriefType { Creative = 10, Custom = 20 };

template <>
inline constexpr auto EnumMembers<BriefType> = EnumTable<BriefType>({
    {BriefType::Creative, u"Creative"},
    {BriefType::Custom, u"Custom"},
});

/// What the dates of a brief say. It is not stored.
enum class BriefStatus { NotStarted = 10, Running = 20, Ended = 30 };

template <>
inline constexpr auto EnumMembers<BriefStatus> = EnumTable<BriefStatus>({
    {BriefStatus::NotStarted, u"NotStarted"},
    {BriefStatus::Running, u"Running"},
    {BriefStatus::Ended, u"Ended"},
});

/// Whether a brief asks for people in the pictures.
enum class ModelType { Unknown = 0, None = 10, Optional = 20, Required = 30 };

template <>
inline constexpr auto EnumMembers<ModelType> = EnumTable<ModelType>({
    {ModelType::Unknown, u"Unknown"},
    {ModelType::None, u"None"},
    {ModelType::Optional, u"Optional"},
    {ModelType::Required, u"Required"},
});

enum class BriefFlag {
    IsStills = 0x1,
    IsVideo = 0x2,
    IsIllustration = 0x4,
    AlwaysNeeded = 0x8,
    NegativeDaysRemaining = 0x10,
    ExclusivesOnly = 0x20,
    /// The user's own mark: no sync changes it.
    Interested = 0x40,
};

struct BriefFields : PersistableObject {
    qint32 Flags = 0;
    QUuid ID = QUuid::createUuid();
    qint32 Reserved = 0;
    qint32 KRTParentID = 0;
    /// By this ID assets and batches name their brief.
    QString MEID = {};
    BriefType Type = BriefType::Creative;
    QString Title = {};
    QString Headline = {};
    /// In HTML.
    QString Body = {};
    QString Regions = {};
    Velmora::ModelType ModelType = Velmora::ModelType::Unknown;
    DateTime AddedAt = DateTime::Now();
    std::optional<DateTime> UpdatedAt = {};
    std::optional<DateTime> StartsAt = {};
    std::optional<DateTime> ExpiresAt = {};
    Velmora::Keywords Keywords = {};
    qint32 RewardPoints = 0;
    /// The ID in the brief feed.
    QString KRTID = {};
    /// In HTML.
    QString ExampleImages = {};
    QString TitleInEnglish = {};
    /// Not stored: each sync brings it.
    QString ThumbUrl = {};

    bool Has(BriefFlag flag) const { return Flags & qint32(flag); }

    void Set(BriefFlag flag, bool on) { Flags = on ? Flags | qint32(flag) : Flags & ~qint32(flag); }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const BriefFields&) const = default;
};

/// A call of the agency for a kind of content.
class Brief : public Record<BriefFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    bool Is(BriefFlag flag) const { return Data().Has(flag); }

    BriefStatus Status() const;

    /// Stores the user's mark on the live record and tells the lists.
    void SetCoreInterested(bool interested);

    bool ModelsRequired() const { return Data().ModelType == ModelType::Required; }

    QString TypeStr() const { return TypeAsStr(Data().Type); }

    QString TypeLongStr() const { return TypeAsLongStr(Data().Type); }

    QString StatusStr() const { return StatusAsStr(Status()); }

    QString MediaTypeStr() const;
    /// A flag in words, or nothing while it is off.
    QString FlagStr(BriefFlag flag) const;
    QString ModelsRequiredStr() const;

    // Lists.

    bool AllowShowStatusInList() const;
    bool AllowShowTypeInList() const;
    bool AllowShowMediaTypeInList() const;
    bool AllowShowInList() const;
    bool PassesFilter(const FilterData& filter) const;

    // Batches for the brief.

    /// The brief doesn't say which media it wants.
    bool IsUnknownMediaType() const;
    bool AllowedForMediaType(MediaType type) const;
    /// Whether this account may work for it.
    bool AllowCreateBatch(MediaType type) const;

    bool AllowBatchNameChange() const { return Data().Type != BriefType::Custom; }

    QString SuggestedBatchName() const;

    // Pictures.

    QString GetImagePath(ImgSize size) const { return Img::GetFilePathForImage(size, ID(), ImgType::jpg); }

    QString LargeThumbFilePath() const { return GetImagePath(ImgSize::Large); }

    bool ThumbsExist() const;

    /// Deletes it with its pictures.
    void Delete();

    static QString TypeAsStr(BriefType type);
    static QString TypeAsLongStr(BriefType type);
    static QString StatusAsStr(BriefStatus status);
};

/// What a sync compares to tell whether a brief has changed: taken of the stored brief, or of none.
struct BriefChanges {
    explicit BriefChanges(const Brief* stored);

    bool IsNew() const { return !before_; }

    bool SetNewAndHasChanged(const Brief& updated) const;

    /// For the history. It is the same whatever has changed.
    static QString WhatHasChanged();

private:
    std::optional<BriefFields> before_;
};

} // namespace Velmora
