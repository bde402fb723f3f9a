#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

enum class AppEvent;

/// The base of the operations that add up what was sold. A failure is reported, and the totals from before stay.
class AggregateMacro : public Macro {
public:
    /// Starts to add up, and returns at once.
    virtual void Aggregate() { Forget(AggregateAsync()); }

    /// Ends when the totals tell of everything that there was when they were asked for. What is asked for during a run
    /// waits for one more, which all who wait share.
    Task<> AggregateAsync();

    /// What kept the last run from its totals, if anything did.
    std::exception_ptr LastFailure() const { return lastFailure_; }

protected:
    explicit AggregateMacro(AppEvent failed) : failureEvent_(failed) {}

    virtual Task<> AddUpSalesAsync() = 0;

private:
    AppEvent failureEvent_;
    std::exception_ptr lastFailure_;
    AsyncMutex runMutex_;
    /// The requests so far, and how many of them the finished runs have answered.
    qint64 requestCount_ = 0;
    qint64 answeredCount_ = 0;
};

} // namespace Velmora
