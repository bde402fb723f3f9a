/*
 * Passes on the task that adds up the keywords' sales.
 */
#include "operations/Macro_AggregateTermSales.h"

#include "agency/Sales.h"
#include "runtime/Dbs.h"

namespace Velmora {

Task<> Macro_AggregateTermSales::AddUpSalesAsync() {
    return Dbs::Sales().AggregateTermSales();
}

} // namespace Velmora
