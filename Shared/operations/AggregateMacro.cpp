#include "operations/AggregateMacro.h"

#include "runtime/VL.h"

namespace Velmora {

Task<> AggregateMacro::AggregateAsync() {
    if (!TestAndReportExecIsAllowed())
        co_return;
    const qint64 own = ++requestCount_;
    const auto pass = co_await runMutex_.LockAsync();
    if (answeredCount_ >= own)
        co_return;
    const qint64 answers = requestCount_;
    const Run run(*this);
    std::exception_ptr failure;
    try {
        co_await AddUp();
    } catch (...) {
        failure = std::current_exception();
    }
    answeredCount_ = answers;
    lastFailure_ = failure;
    if (failure)
        VL::ReportAppEvent(failureEvent_, failure);
}

} // namespace Velmora
