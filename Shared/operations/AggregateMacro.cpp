/*
 * Overlapping calls share runs: each call takes a number, waits for the mutex, and returns without
 * a run if one has covered its number.
 */
#include "operations/AggregateMacro.h"

#include "runtime/VL.h"

namespace Velmora {

Task<> AggregateMacro::AggregateAsync() {
    if (!TestAndReportExecIsAllowed())
        co_return;
    const qint64 requestNumber = ++requestCount_;
    const auto guard = co_await runMutex_.LockAsync();
    if (answeredCount_ >= requestNumber)
        co_return;
    // Read before the run starts, so later calls get another run. If calls 2 and 3 wait, call 2
    // covers both.
    const qint64 coveredCount = requestCount_;
    const Run run(*this);
    std::exception_ptr failure;
    try {
        co_await AddUpSalesAsync();
    } catch (...) {
        failure = std::current_exception();
    }
    answeredCount_ = coveredCount;
    lastFailure_ = failure;
    if (failure)
        VL::ReportAppEvent(failureEvent_, failure);
}

} // namespace Velmora
