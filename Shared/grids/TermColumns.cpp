#include "agency/Sales.h"
#include "catalogue/Term.h"
#include "grids/SaleFigures.h"
#include "runtime/Dbs.h"

namespace Velmora {

using ID = ColumnID;
using Sum = AssetsSaleAggregate;

namespace {

const AssetsSaleAggregate& SalesOf(const Term& term) {
    return term.Sales();
}

const SaleAggregate& AllSalesOf(const Term& term) {
    return SalesOf(term);
}

/// A figure of the assets with the term.
template <auto Member>
ShownValue Figure(const Term& term) {
    return std::invoke(Member, SalesOf(term));
}

} // namespace

template <>
const std::vector<ColumnReader<Term>>& Columns<Term>::All() {
    static const auto all = Join(
        {
            {ID::TermText, Show<&Term::Text>},
            {ID::TermUseCount, Figure<&Sum::UseCount>},
            {ID::TermRPIStr, Figure<&Sum::RPI>},
            {ID::TermSTRStr, [](const Term& t) { return ShownValue::Percent(SalesOf(t).STR()); }},
            {ID::TermRecentViewsStr, [](const Term& t) { return ShownValue::Count(SalesOf(t).RecentViews); }},
            {ID::TermRecentInteractionsStr,
             [](const Term& t) { return ShownValue::Count(SalesOf(t).RecentInteractions); }},
            {ID::TermDownloadsPerMonthStr, Figure<&Sum::DownloadsPerMonth>},
            {ID::TermRoyaltyPerMonthStr, Figure<&Sum::RoyaltyPerMonth>},
        },
        SaleFigures::Columns<Term, AllSalesOf>(ID::TermRoyaltyStr));
    return all;
}

} // namespace Velmora
