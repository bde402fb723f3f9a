#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

enum class AppEvent;

/// The base class of the operations that add up sales. If one fails, it reports the failure, and the previous totals
/// stay.
class AggregateMacro : public Macro {
public:
    /// Starts to add up the sales, and returns immediately.
    virtual void Aggregate() { Forget(AggregateAsync()); }

    /// Adds up the sales. The totals then include everything that was recorded before this call. If a run is active,
    /// this call waits for the next one, which serves all calls that came in the meantime.
    Task<> AggregateAsync();

    /// The exception with which the last run failed, or null.
    std::exception_ptr LastFailure() const { return lastFailure_; }

protected:
    explicit AggregateMacro(AppEvent failed) : failureEvent_(failed) {}

    virtual Task<> AddUpSalesAsync() = 0;

private:
    AppEvent failureEvent_;
    std::exception_ptr lastFailure_;
    AsyncMutex runMutex_;
    /// How many times AggregateAsync was called, and how many of these calls the finished runs have served.
    qint64 requestCount_ = 0;
    qint64 answeredCount_ = 0;
};

} // namespace Velmora
