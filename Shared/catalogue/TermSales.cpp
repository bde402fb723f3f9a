/*
 * Takes a term's sales from the totals set on it, or else from Dbs::Sales, and uses them to filter
 * the list.
 */
#include "agency/Sales.h"
#include "catalogue/FilterData.h"
#include "catalogue/Term.h"
#include "runtime/Dbs.h"

namespace Velmora {

const AssetsSaleAggregate& Term::Sales() const {
    return sales_ ? *sales_ : Dbs::Sales().TermSaleAggregate(ID());
}

bool Term::PassesFilter(const FilterData& filter) const {
    // Checking the use count first saves the word search for unused terms.
    return AllowShowTypeInList() && Sales().UseCount() > 0
           && filter.FindsAllWords([&](const QString& word) { return filter.StringContains(Text(), word); });
}

} // namespace Velmora
