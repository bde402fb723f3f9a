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

/// Calculated from the dates of the brief, so it isn't stored.
enum class BriefStatus { NotStarted = 10, Running = 20, Ended = 30 };

template <>
inline constexpr auto EnumMembers<BriefStatus> = EnumTable<BriefStatus>({
    {BriefStatus::NotStarted, u"NotStarted"},
    {BriefStatus::Running, u"Running"},
    {BriefStatus::Ended, u"Ended"},
});

/// Says whether a brief asks for people in the pictures.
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
    /// The user has marked the brief as interesting. No sync changes this flag.
    Interested = 0x40,
};

struct BriefFields : PersistableObject {
    qint32 Flags = 0;
    QUuid ID = QUuid::createUuid();
    qint32 Reserved = 0;
    qint32 KRTParentID = 0;
    /// Assets and batches refer to the brief by this ID.
    QString MEID = {};
    BriefType Type = BriefType::Creative;
    QString Title = {};
    QString Headline = {};
    /// HTML text.
    QString Body = {};
    QString Regions = {};
    Velmora::ModelType ModelType = Velmora::ModelType::Unknown;
    DateTime AddedAt = DateTime::Now();
    std::optional<DateTime> UpdatedAt = {};
    std::optional<DateTime> StartsAt = {};
    std::optional<DateTime> ExpiresAt = {};
    Velmora::Keywords Keywords = {};
    qint32 RewardPoints = 0;
    /// The brief's ID in the agency's list of briefs, which each sync reads.
    QString KRTID = {};
    /// HTML text.
    QString ExampleImages = {};
    QString TitleInEnglish = {};
    /// The address of the brief's picture. It isn't stored, because every sync sets it again.
    QString ThumbUrl = {};

    bool Has(BriefFlag flag) const { return Flags & qint32(flag); }

    void Set(BriefFlag flag, bool on) { Flags = on ? Flags | qint32(flag) : Flags & ~qint32(flag); }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const BriefFields&) const = default;
};

/// The agency's request for certain pictures or videos.
class Brief : public Record<BriefFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    bool Is(BriefFlag flag) const { return Data().Has(flag); }

    BriefStatus Status() const;

    /// Changes the Interested flag of the stored brief, and updates the lists.
    void SetInterestedAndNotify(bool interested);

    bool ModelsRequired() const { return Data().ModelType == ModelType::Required; }

    QString TypeStr() const { return TypeAsStr(Data().Type); }

    QString TypeLongStr() const { return TypeAsLongStr(Data().Type); }

    QString StatusStr() const { return StatusAsStr(Status()); }

    QString MediaTypeStr() const;
    /// Returns a text for the user if the flag is set, and otherwise an empty text. Interested has a text for both
    /// states, and NegativeDaysRemaining has none.
    QString FlagStr(BriefFlag flag) const;
    QString ModelsRequiredStr() const;

    // These functions apply the filters above the brief list. They return true if the brief may be shown.

    bool AllowShowStatusInList() const;
    bool AllowShowTypeInList() const;
    bool AllowShowMediaTypeInList() const;
    bool AllowShowInList() const;
    bool PassesFilter(const FilterData& filter) const;

    // These functions decide which batches the user can create for the brief.

    /// True if the brief doesn't say for which types of media it asks.
    bool IsUnknownMediaType() const;
    bool AllowedForMediaType(MediaType type) const;
    /// True if this account may submit media of this type for the brief.
    bool AllowCreateBatch(MediaType type) const;

    bool AllowBatchNameChange() const { return Data().Type != BriefType::Custom; }

    QString SuggestedBatchName() const;

    // Pictures

    QString GetImagePath(ImgSize size) const { return Img::GetFilePathForImage(size, ID(), ImgType::jpg); }

    QString LargeThumbFilePath() const { return GetImagePath(ImgSize::Large); }

    bool ThumbsExist() const;

    /// Deletes the brief and its pictures.
    void Delete();

    static QString TypeAsStr(BriefType type);
    static QString TypeAsLongStr(BriefType type);
    static QString StatusAsStr(BriefStatus status);
};

/// Finds out whether a sync changes a brief. Create this object from the stored brief, or from null if the brief is
/// new.
struct BriefChanges {
    explicit BriefChanges(const Brief* stored);

    bool IsNew() const { return !before_; }

    bool SetNewAndHasChanged(const Brief& updated) const;

    /// Returns a text for the history. It is the same for all changes.
    static QString WhatHasChanged();

private:
    std::optional<BriefFields> before_;
};

} // namespace Velmora
