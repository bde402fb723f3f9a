#include "agency/Board.h"
#include "catalogue/Asset.h"
#include "grids/SaleFigures.h"

namespace Velmora {

using ID = ColumnID;
using Sum = AssetsSaleAggregate;

namespace {

const SaleAggregate& AllSalesOf(const Board& board) {
    return board.SaleAggregate();
}

/// A figure of the board's assets.
template <auto Member>
ShownValue Figure(const Board& board) {
    return std::invoke(Member, board.SaleAggregate());
}

SortKey APIIDAndID(const Board& board) {
    return SortKey::AsNumber(board.Data().APIID).ThenBy(board.ID());
}

} // namespace

template <>
const std::vector<ColumnReader<Board>>& Columns<Board>::All() {
    static const auto thumbnail = [](const Board& board) {
        const auto asset = board.FirstAsset();
        return ShownValue::Thumbnail(asset ? asset->ID() : QUuid());
    };
    static const auto all = Join(
        {
            {ID::BoardAPIID, Show<&BoardFields::APIID>, APIIDAndID},
            {ID::BoardThumb, thumbnail, APIIDAndID},
            {ID::BoardTypeStr, Show<&Board::TypeStr>, SortBy<&BoardFields::Type>},
            {ID::BoardStatusStr, Show<&Board::StatusStr>, SortBy<&BoardFields::Status>},
            {ID::BoardName, Show<&BoardFields::Name>},
            {ID::BoardDescription, Show<&BoardFields::Description>},
            {ID::BoardAddedAt, Show<&BoardFields::AddedAt>},
            {ID::BoardUpdatedAt, Show<&BoardFields::UpdatedAt>},
            {ID::BoardAPIDateCreated, Show<&BoardFields::APIDateCreated>},
            {ID::BoardAPIDateLastUpdated, Show<&BoardFields::APIDateLastUpdated>},
            {ID::BoardUseCount, Figure<&Sum::UseCount>},
            {ID::BoardRPIStr, Figure<&Sum::RPI>},
            {ID::BoardSTRStr, [](const Board& b) { return ShownValue::Percent(b.SaleAggregate().STR()); }},
            {ID::BoardLocalAssetCount, Show<&Board::LocalAssetCount>},
            {ID::BoardSourceStr, Show<&Board::SourceStr>, SortBy<&BoardFields::Source>},
            {ID::BoardRecentViews, Figure<&Sum::RecentViews>},
            {ID::BoardRecentInteractions, Figure<&Sum::RecentInteractions>},
            {ID::BoardDownloadsPerMonthStr, Figure<&Sum::DownloadsPerMonth>},
            {ID::BoardRoyaltyPerMonthStr, Figure<&Sum::RoyaltyPerMonth>},
        },
        SaleFigures::Columns<Board, AllSalesOf>(ID::BoardRoyaltyStr));
    return all;
}

} // namespace Velmora
