/*
 * Stores boards, answers questions about their assets and removes assets or whole boards. A board
 * holds only master IDs, so FirstAsset, SortedAssets and ForeignMasterIDs look them up in
 * Dbs::Assets() on each call, and their results follow the catalogue. RemoveAsset and Delete go
 * through the collection Dbs::Boards(). BoardChanges keeps a copy of the old fields, so it must be
 * created before the stored board is updated.
 */
#include "agency/Board.h"

#include "agency/Boards.h"
#include "agency/Sales.h"
#include "agency/SitePages.h"
#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"

namespace Velmora {

void BoardFields::PersistData(BinaryWriter& to) const {
    to.WriteGuid(ID);
    to.WriteString(APIID);
    to.WriteByte(quint8(Source));
    to.WriteByte(quint8(Type));
    to.WriteByte(quint8(Status));
    to.WriteString(Name);
    to.WriteString(Description);
    to.WriteInt32(AssetCount);
    to.WriteDateTime(AddedAt);
    to.WriteNullableDateTime(UpdatedAt);
    to.WriteNullableDateTime(APIDateCreated);
    to.WriteNullableDateTime(APIDateLastUpdated);
    // One count serves both lists that follow, so they must have the same length and order.
    to.WriteInt32(qint32(AssetMasterIDs.size()));
    // Master IDs may contain letters, but older versions of the program can only read numbers. So write both.
    for (const QString& id : AssetMasterIDs)
        to.WriteInt64(Asset::MasterIDAsNumber(id));
    for (const QString& id : AssetMasterIDs)
        to.WriteString(id);
}

bool BoardFields::UnpersistData(BinaryReader& from) {
    ID = from.ReadGuid();
    APIID = from.ReadString();
    Source = Enum<BoardSource>::CastOrDefault(from.ReadByte(), BoardSource::Local);
    Type = Enum<BoardType>::CastOrDefault(from.ReadByte(), BoardType::Unknown);
    Status = Enum<BoardStatus>::CastOrDefault(from.ReadByte(), BoardStatus::None);
    Name = from.ReadString();
    Description = from.ReadString();
    AssetCount = from.ReadInt32();
    AddedAt = from.ReadDateTime();
    UpdatedAt = from.ReadNullableDateTime();
    APIDateCreated = from.ReadNullableDateTime();
    APIDateLastUpdated = from.ReadNullableDateTime();
    const qint32 count = from.ReadCount(8);
    AssetMasterIDs.clear();
    AssetMasterIDs.reserve(count);
    // Before minor version 23, a record has only the numbers, so the IDs are made from them.
    if (from.MinorVersion() < 23) {
        for (qint32 i = 0; i < count; ++i)
            AssetMasterIDs << QString::number(from.ReadInt64());
    } else {
        // Skips the numbers to reach the strings: 3 assets take 3 * 8 = 24 bytes. Without this,
        // the strings would be read from the bytes of the numbers. The cast widens the product on
        // 64-bit systems, so that a large count doesn't overflow 32 bits.
        from.ReadRawBytes(count * qsizetype(8));
        for (qint32 i = 0; i < count; ++i)
            AssetMasterIDs << from.ReadSharedString();
    }
    return true;
}

QString Board::SiteURL() const {
    return SitePages::GetURL(*this);
}

const AssetsSaleAggregate& Board::SaleAggregate() const {
    return Dbs::Sales().BoardSaleAggregate(ID());
}

std::shared_ptr<Asset> Board::FirstAsset() const {
    for (const QString& id : Data().AssetMasterIDs)
        if (auto asset = Dbs::Assets().GetForMasterID(id))
            return asset;
    return {};
}

std::vector<std::shared_ptr<Asset>> Board::SortedAssets() const {
    std::vector<std::shared_ptr<Asset>> found;
    for (const QString& id : Data().AssetMasterIDs)
        if (auto asset = Dbs::Assets().GetForMasterID(id))
            found.push_back(std::move(asset));
    return Sales::SortedByRoyalty(std::move(found));
}

QStringList Board::ForeignMasterIDs() const {
    QStringList foreign;
    for (const QString& id : Data().AssetMasterIDs)
        if (!Dbs::Assets().GetForMasterID(id))
            foreign << id;
    return foreign;
}

bool Board::AllowShowTypeInList() const {
    const BoardType type = Data().Type;
    // A board of unknown type has no bit in this option, so it is shown whatever the user has
    // chosen.
    return type == BoardType::Unknown
           || Dbs::Options().IsFlagSet(FlagBank::BoardListType, type == BoardType::Own ? 0x1 : 0x2);
}

bool Board::PassesFilter(const FilterData& filter) const {
    // Each word may match in a different field: "harbour night" finds a board with "harbour" in
    // its name and "night" in its description.
    return AllowShowTypeInList() && filter.FindsAllWords([&](const QString& word) {
        return filter.StringContains(Data().Name, word) || filter.StringContains(Data().Description, word);
    });
}

void Board::RemoveAsset(const QString& masterID) {
    const auto copy = std::make_shared<Board>(*this);
    copy->Change([&](BoardFields& f) {
        f.AssetMasterIDs.removeOne(masterID);
        // AssetCount must shrink with the list. If the site still reports 12 assets and this is
        // now 11, the next sync sees the difference and fetches them again.
        f.AssetCount = qint32(f.AssetMasterIDs.size());
    });
    Dbs::Boards().AddOrUpdate(copy);
}

void Board::Delete() {
    // This object may be a copy, such as the one that RemoveAsset makes, so the stored item is
    // looked up by its ID. If there is none, nothing happens.
    if (const auto stored = Dbs::Boards()[ID()])
        Dbs::Boards().Remove(stored);
}

QString Board::SourceAsStr(BoardSource source) {
    // Only Local is translated. The sites appear under their names from EnumMembers.
    return source == BoardSource::Local ? Env::rsc(Phrase::Local) : Enum<BoardSource>::GetName(source).toString();
}

QString Board::TypeAsStr(BoardType type) {
    return type == BoardType::Own      ? Env::rsc(Phrase::OwnBoard)
           : type == BoardType::Shared ? Env::rsc(Phrase::SharedBoard)
                                       : Literals::UnknownCode.toString();
}

QString Board::StatusAsStr(BoardStatus status) {
    return (status == BoardStatus::None ? Literals::MissingValue : Literals::UnknownCode).toString();
}

BoardChanges::BoardChanges(const Board* stored) : before_(stored ? std::optional(stored->Data()) : std::nullopt) {}

bool BoardChanges::SetNewAndHasChanged(const Board& updated) const {
    const auto getComparedFields = [](const BoardFields& f) {
        // UpdatedAt isn't compared, so a new time stamp alone doesn't count as a change. The tuple
        // only refers to the fields, so both records must outlive the comparison.
        return std::tie(f.Name, f.Description, f.AssetCount, f.APIDateCreated, f.APIDateLastUpdated);
    };
    return !before_ || getComparedFields(*before_) != getComparedFields(updated.Data());
}

QString BoardChanges::WhatHasChanged() {
    return Env::rsc(Phrase::Updated);
}

// The collection

Boards::Item Boards::GetForAPIID(const QString& id) const {
    const auto found = std::find_if(begin(), end(), [&](const Item& board) { return board->Data().APIID == id; });
    return found == end() ? Item() : *found;
}

void Boards::UpdateTimestamp(Board& board) const {
    board.Change([](BoardFields& f) { f.UpdatedAt = DateTime::Now(); });
}

} // namespace Velmora
