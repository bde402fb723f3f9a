#pragma once

#include "runtime/Enum.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

class Asset;
class FilterData;
struct AssetsSaleAggregate;

/// The site where the user keeps a board. Local means that the board exists only in this program.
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
    /// The agency's ID of the board. Empty for a local board.
    QString APIID = {};
    BoardSource Source = BoardSource::Local;
    BoardType Type = BoardType::Unknown;
    BoardStatus Status = BoardStatus::None;
    QString Name = {};
    QString Description = {};
    /// The number of assets on the board, as the agency reported it when a sync last fetched these assets. If the
    /// agency reports another number, the next sync fetches them again.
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

    /// Returns the address of the board's page on its site.
    QString SiteURL() const;

    qint32 LocalAssetCount() const { return qint32(Data().AssetMasterIDs.size()); }

    /// Returns the total sales of the board's assets. Assets that aren't in the catalogue don't count.
    const AssetsSaleAggregate& SaleAggregate() const;

    /// Returns the first asset that is in the catalogue, or null. Lists show its thumbnail for the board.
    std::shared_ptr<Asset> FirstAsset() const;

    /// Returns the assets that are in the catalogue, those with the highest royalties first.
    std::vector<std::shared_ptr<Asset>> SortedAssets() const;
    /// Returns the master IDs of the assets that aren't in the catalogue.
    QStringList ForeignMasterIDs() const;

    QString SourceStr() const { return SourceAsStr(Data().Source); }

    QString TypeStr() const { return TypeAsStr(Data().Type); }

    QString StatusStr() const { return StatusAsStr(Data().Status); }

    bool AllowShowTypeInList() const;
    bool PassesFilter(const FilterData& filter) const;

    /// Removes the asset from the board in the catalogue, but not on the agency's site. If it is still on the board
    /// there, the next sync adds it again.
    void RemoveAsset(const QString& masterID);
    void Delete();

    static QString SourceAsStr(BoardSource source);
    static QString TypeAsStr(BoardType type);
    static QString StatusAsStr(BoardStatus status);
};

/// Finds out whether a sync changes a board. Create this object from the stored board, or from null if the board is
/// new.
struct BoardChanges {
    explicit BoardChanges(const Board* stored);

    bool SetNewAndHasChanged(const Board& updated) const;

    /// Returns a text for the history. It is the same for all changes.
    static QString WhatHasChanged();

private:
    std::optional<BoardFields> before_;
};

} // namespace Velmora
