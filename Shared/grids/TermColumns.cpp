/*
 * Maps the column IDs of a term to functions that produce the shown values. The term's own columns
 * read its text or its sales aggregate, and SharedSaleColumns adds the rest through
 * GetSaleAggregate.
 */
#include "agency/Sales.h"
#include "catalogue/Term.h"
#include "grids/SharedSaleColumns.h"
#include "runtime/Dbs.h"

namespace Velmora {

using ID = ColumnID;
using Sum = AssetsSaleAggregate;

namespace {

const AssetsSaleAggregate& GetSales(const Term& term) {
    return term.Sales();
}

// Gives SharedSaleColumns::Create the same object as GetSales, but typed as the general
// SaleAggregate that it is passed as a template argument for.
const SaleAggregate& GetSaleAggregate(const Term& term) {
    return GetSales(term);
}

/// Shows a value from the term's AssetsSaleAggregate, such as the number of its assets.
template <auto Member>
ShownValue ShowStatistic(const Term& term) {
    // std::invoke accepts a pointer to a data member as well as one to a member function.
    return std::invoke(Member, GetSales(term));
}

} // namespace

template <>
const std::vector<ColumnReader<Term>>& Columns<Term>::All() {
    // Built on the first call and then kept, so the returned reference stays valid.
    static const auto all = JoinColumnsSortedByID(
        {
            {ID::TermText, Show<&Term::Text>},
            {ID::TermUseCount, ShowStatistic<&Sum::UseCount>},
            {ID::TermRPIStr, ShowStatistic<&Sum::RPI>},
            {ID::TermSTRStr, [](const Term& t) { return ShownValue::Percent(GetSales(t).STR()); }},
            {ID::TermRecentViewsStr, [](const Term& t) { return ShownValue::CountOrBlank(GetSales(t).RecentViews); }},
            {ID::TermRecentInteractionsStr,
             [](const Term& t) { return ShownValue::CountOrBlank(GetSales(t).RecentInteractions); }},
            {ID::TermDownloadsPerMonthStr, ShowStatistic<&Sum::DownloadsPerMonth>},
            {ID::TermRoyaltyPerMonthStr, ShowStatistic<&Sum::RoyaltyPerMonth>},
        },
        SharedSaleColumns::Create<Term, GetSaleAggregate>(ID::TermRoyaltyStr));
    return all;
}

} // namespace Velmora
