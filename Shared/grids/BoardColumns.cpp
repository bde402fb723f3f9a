/*
 * Builds the table from which lists of boards read their cells and sort keys. Columns<Board> finds
 * a ColumnReader here by its ID, and the reader's functions then read the board's stored fields,
 * the board object or its sale aggregate. Columns in the style of SharedSaleColumns are added
 * through GetSaleAggregate, which tells that code where a board keeps its sales.
 */
#include "agency/Board.h"
#include "catalogue/Asset.h"
#include "grids/SharedSaleColumns.h"

namespace Velmora {

using ID = ColumnID;
using Sum = AssetsSaleAggregate;

namespace {

const SaleAggregate& GetSaleAggregate(const Board& board) {
    return board.SaleAggregate();
}

/// Shows a statistic about all assets on the board.
template <auto Member>
ShownValue ShowStatistic(const Board& board) {
    return std::invoke(Member, board.SaleAggregate());
}

// Compares the API IDs as numbers, so that 9 comes before 10, which a comparison of texts would
// reverse. Boards with equal numbers are ordered by their own ID.
SortKey SortByAPIID(const Board& board) {
    return SortKey::AsNumber(board.Data().APIID).ThenBy(board.ID());
}

} // namespace

template <>
const std::vector<ColumnReader<Board>>& Columns<Board>::All() {
    // A board may have no first asset. The thumbnail then gets a null ID.
    static const auto thumbnail = [](const Board& board) {
        const auto asset = board.FirstAsset();
        return ShownValue::Thumbnail(asset ? asset->ID() : QUuid());
    };
    // Built on the first call and kept until the program ends, because ColumnSort holds pointers
    // to these entries. They can be listed in any order, but an ID must not occur twice: Find
    // returns just one match.
    static const auto all = JoinColumnsSortedByID(
        {
            {ID::BoardAPIID, Show<&BoardFields::APIID>, SortByAPIID},
            {ID::BoardThumb, thumbnail, SortByAPIID},
            {ID::BoardTypeStr, Show<&Board::TypeStr>, SortBy<&BoardFields::Type>},
            {ID::BoardStatusStr, Show<&Board::StatusStr>, SortBy<&BoardFields::Status>},
            {ID::BoardName, Show<&BoardFields::Name>},
            {ID::BoardDescription, Show<&BoardFields::Description>},
            {ID::BoardAddedAt, Show<&BoardFields::AddedAt>},
            {ID::BoardUpdatedAt, Show<&BoardFields::UpdatedAt>},
            {ID::BoardAPIDateCreated, Show<&BoardFields::APIDateCreated>},
            {ID::BoardAPIDateLastUpdated, Show<&BoardFields::APIDateLastUpdated>},
            {ID::BoardUseCount, ShowStatistic<&Sum::UseCount>},
            {ID::BoardRPIStr, ShowStatistic<&Sum::RPI>},
            {ID::BoardSTRStr, [](const Board& b) { return ShownValue::Percent(b.SaleAggregate().STR()); }},
            {ID::BoardLocalAssetCount, Show<&Board::LocalAssetCount>},
            {ID::BoardSourceStr, Show<&Board::SourceStr>, SortBy<&BoardFields::Source>},
            {ID::BoardRecentViews, ShowStatistic<&Sum::RecentViews>},
            {ID::BoardRecentInteractions, ShowStatistic<&Sum::RecentInteractions>},
            {ID::BoardDownloadsPerMonthStr, ShowStatistic<&Sum::DownloadsPerMonth>},
            {ID::BoardRoyaltyPerMonthStr, ShowStatistic<&Sum::RoyaltyPerMonth>},
        },
        SharedSaleColumns::Create<Board, GetSaleAggregate>(ID::BoardRoyaltyStr));
    return all;
}

} // namespace Velmora
