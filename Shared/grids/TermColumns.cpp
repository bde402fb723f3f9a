#include "agency/Board.h"
#include "agency/Sales.h"
#include "catalogue/Asset.h"
#include "catalogue/Term.h"
#include "grids/SaleFigures.h"
#include "runtime/Dbs.h"

namespace Velmora {

using ID = ColumnID;

namespace {

const AssetsSaleAggregate& SalesOf(const Term& term) {
    return Dbs::Sales().TermSaleAggregate(term.ID());
}

const AssetsSaleAggregate& SalesOf(const Board& board) {
    return board.SaleAggregate();
}

template <typename T>
const SaleAggregate& AllSalesOf(const T& record) {
    return SalesOf(record);
}

/// A figure of the record's assets.
template <auto Member, typename T>
ShownValue Figure(const T& record) {
    return std::invoke(Member, SalesOf(record));
}

template <auto Member, typename T>
ShownValue PercentFigure(const T& record) {
    return ShownValue::Percent(std::invoke(Member, SalesOf(record)));
}

template <auto Member, typename T>
ShownValue CountFigure(const T& record) {
    return ShownValue::Count(std::invoke(Member, SalesOf(record)));
}

SortKey APIIDAndID(const Board& board) {
    return SortKey::AsNumber(board.Data().APIID).ThenBy(board.ID());
}

using Sum = AssetsSaleAggregate;

} // namespace

template <>
const std::vector<ColumnReader<Term>>& Columns<Term>::All() {
    static const auto all = Join(
        {
            {ID::TermText, Show<&Term::Text>},
            {ID::TermUseCount, Figure<&Sum::UseCount>},
            {ID::TermRPIStr, Figure<&Sum::RPI>},
            {ID::TermSTRStr, PercentFigure<&Sum::STR>},
            {ID::TermRecentViewsStr, CountFigure<&Sum::RecentViews>},
            {ID::TermRecentInteractionsStr, CountFigure<&Sum::RecentInteractions>},
            {ID::TermDownloadsPerMonthStr, Figure<&Sum::DownloadsPerMonth>},
            {ID::TermRoyaltyPerMonthStr, Figure<&Sum::RoyaltyPerMonth>},
        },
        SaleFigures::Columns<Term, AllSalesOf<Term>>(ID::TermRoyaltyStr));
    return all;
}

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
            {ID::BoardSTRStr, PercentFigure<&Sum::STR>},
            {ID::BoardLocalAssetCount, Show<&Board::LocalAssetCount>},
            {ID::BoardSourceStr, Show<&Board::SourceStr>, SortBy<&BoardFields::Source>},
            {ID::BoardRecentViews, Figure<&Sum::RecentViews>},
            {ID::BoardRecentInteractions, Figure<&Sum::RecentInteractions>},
            {ID::BoardDownloadsPerMonthStr, Figure<&Sum::DownloadsPerMonth>},
            {ID::BoardRoyaltyPerMonthStr, Figure<&Sum::RoyaltyPerMonth>},
        },
        SaleFigures::Columns<Board, AllSalesOf<Board>>(ID::BoardRoyaltyStr));
    return all;
}

} // namespace Velmora
