#include "operations/AggregateMacro.h"

#include "runtime/VL.h"

namespace Velmora {

Task<> AggregateMacro::AggregateAsync() {
    if (!TestAndReportExecIsAllowed())
        co_return;
    const qint64 own = ++asked_;
    const auto pass = co_await oneAtATime_.Enter();
    if (answered_ >= own)
        co_return;
    const qint64 answers = asked_;
    const Run run(*this);
    std::exception_ptr failure;
    try {
        co_await AddUp();
    } catch (...) {
        failure = std::current_exception();
    }
    answered_ = answers;
    lastFailure_ = failure;
    if (failure)
        VL::ReportAppEvent(failed_, failure);
}

} // namespace Velmora
