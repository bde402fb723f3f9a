/*
 * Adds up the boards' sales and logs the elapsed time, measured with a monotonic clock so that
 * changes to the system time don't distort it.
 */
#include "operations/Macro_AggregateBoardSales.h"

#include "agency/Sales.h"
#include "base/Clock.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"

namespace Velmora {

Task<> Macro_AggregateBoardSales::AddUpSalesAsync() {
    const qint64 start = Clock::Current().MonotonicMs();
    co_await Dbs::Sales().AggregateBoardSales();
    Env::Platform().Log(QStringLiteral("Boards added up in %1 ms").arg(Clock::Current().MonotonicMs() - start));
}

} // namespace Velmora
