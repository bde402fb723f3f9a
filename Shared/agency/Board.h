#pragma once

#include "runtime/Enum.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

class Asset;
class FilterData;
struct AssetsSaleAggregate;

/// The site that a board is on.
enum class BoardSource { Local = 0, Lumbre = 1, Quarrin = 2 };

template <>
inline constexpr auto EnumMembers<BoardSource> = EnumTable<BoardSource>({
    {BoardSource::Local, u"Local"},
    {BoardSource::Lumbre, u"Lumbre"},
    {BoardSource::Quarrin, u"Quarrin"},
});

enum class BoardType { Unknown = 0, Own = 10, Shared = 20 };

template <>
inline constexpr auto EnumMembers<BoardType> = EnumTable<BoardType>({
    {BoardType::Unknown, u"Unknown"},
    {BoardType::Own, u"Own"},
    {BoardType::Shared, u"Shared"},
});

enum class BoardStatus { None = 0 };

template <>
inline constexpr auto EnumMembers<BoardStatus> = EnumTable<BoardStatus>({{BoardStatus::None, u"None"}});

struct BoardFields : PersistableObject {
    QUuid ID = QUuid::createUuid();
    /// The agency's ID of the board. Empty for a local one.
    QString APIID = {};
    BoardSource Source = BoardSource::Local;
    BoardType Type = BoardType::Unknown;
    BoardStatus Status = BoardStatus::None;
    QString Name = {};
    QString Description = {};
    /// As the agency counted when its assets came. Where it counts otherwise now, they are fetched again.
    qint32 AssetCount = 0;
    DateTime AddedAt = DateTime::Now();
    std::optional<DateTime> UpdatedAt = {};
    std::optional<DateTime> APIDateCreated = {};
    std::optional<DateTime> APIDateLastUpdated = {};
    QStringList AssetMasterIDs = {};

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const BoardFields&) const = default;
};

/// A collection of assets that the user keeps on one of the agency's sites.
class Board : public Record<BoardFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    bool IsLocal() const { return Data().APIID.isEmpty(); }

    bool AllowViewOnSite() const { return !IsLocal(); }

    /// The board's page there.
    QString SiteURL() const;

    qint32 LocalAssetCount() const { return qint32(Data().AssetMasterIDs.size()); }

    /// What the board's assets sold, as far as the catalogue has them.
    const AssetsSaleAggregate& SaleAggregate() const;

    /// The first that the catalogue has, or none. Its thumbnail is the board's.
    std::shared_ptr<Asset> FirstAsset() const;

    /// The assets that the catalogue has, those with the highest royalties first, and the master IDs of the others.
    std::vector<std::shared_ptr<Asset>> SortedAssets() const;
    QStringList ForeignMasterIDs() const;

    QString SourceStr() const { return SourceAsStr(Data().Source); }

    QString TypeStr() const { return TypeAsStr(Data().Type); }

    QString StatusStr() const { return StatusAsStr(Data().Status); }

    bool AllowShowTypeInList() const;
    bool PassesFilter(const FilterData& filter) const;

    /// Takes the asset off the board here.
    void RemoveAsset(const QString& masterID);
    void Delete();

    static QString SourceAsStr(BoardSource source);
    static QString TypeAsStr(BoardType type);
    static QString StatusAsStr(BoardStatus status);
};

/// What a sync compares to tell whether a board has changed: taken of the stored board, or of none.
struct BoardChanges {
    explicit BoardChanges(const Board* stored);

    bool SetNewAndHasChanged(const Board& updated) const;

    /// For the history. It says the same whatever differs.
    static QString WhatHasChanged();

private:
    std::optional<BoardFields> before_;
};

} // namespace Velmora
