/*
 * Adds up the assets' sales and starts the totals that build on them. AggregateAllAsync waits for
 * assets, boards and keywords in turn, while Aggregate returns at once and leaves out the
 * keywords.
 */
#include "operations/Macro_AggregateAssetSales.h"

#include "agency/Sales.h"
#include "operations/Macro_AggregateBoardSales.h"
#include "operations/Macro_AggregateTermSales.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"

namespace Velmora {

void Macro_AggregateAssetSales::Aggregate() {
    Forget(AggregateAssetsThenBoardsAsync());
}

Task<> Macro_AggregateAssetSales::AggregateAllAsync() {
    co_await Macros::AggregateAssetSales().AggregateAsync();
    co_await Macros::AggregateBoardSales().AggregateAsync();
    co_await Macros::AggregateTermSales().AggregateAsync();
}

Task<> Macro_AggregateAssetSales::AddUpSalesAsync() {
    return Dbs::Sales().AggregateAssetSales();
}

Task<> Macro_AggregateAssetSales::AggregateAssetsThenBoardsAsync() {
    // The boards need finished asset totals, so they start only after this wait.
    co_await AggregateAsync();
    Macros::AggregateBoardSales().Aggregate();
}

} // namespace Velmora
