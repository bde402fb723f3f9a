#pragma once

#include "backend/APIExceptions.h"
#include "base/Failure.h"
#include "submission/HistoryItem.h"

namespace Velmora {

/// Counts the failed attempts of an operation and decides whether to try again. After each failure it waits for the
/// next of the given pauses (in milliseconds). When no pause is left, the operation has failed.
///
///     for (RetrySchedule attempts;; co_await attempts.PauseAsync(stop)) {
///         const auto failure = co_await CatchFailure(SendAsync());
///         if (!failure || !attempts.ShouldRetryAfter(failure))
///             co_return failure;
///     }
class RetrySchedule {
public:
    explicit RetrySchedule(std::vector<qint64> pauses = {3'000, 10'000}) : pauses_(std::move(pauses)) {}

    /// Returns how many attempts have failed: 0 during the first attempt, 1 during the second.
    int GetRetryNumber() const { return failureCount_; }

    bool IsLastAttempt() const { return failureCount_ == int(pauses_.size()); }

    /// Counts a failed attempt. Returns false if it was the last one, or if another attempt would fail too. With
    /// `forceRetry`, the kind of failure doesn't matter.
    bool ShouldRetryAfter(const std::exception_ptr& failure, bool forceRetry = false) {
        return failureCount_++ < int(pauses_.size()) && (forceRetry || IsWorthRetrying(failure));
    }

    Task<> PauseAsync(std::stop_token stop) const { return Delay(pauses_[size_t(failureCount_) - 1], std::move(stop)); }

    /// True if another attempt may succeed. False for example after a cancellation, or if nobody is signed in.
    static bool IsWorthRetrying(const std::exception_ptr& failure);

private:
    std::vector<qint64> pauses_;
    int failureCount_ = 0;
};

/// True if a service has answered that it doesn't have the requested item (status 404 or 410).
bool IsNotFound(const std::exception_ptr& failure);

/// True if a service has refused a request for a temporary reason, for example because it is busy.
bool IsTemporaryRefusal(const std::exception_ptr& failure);

/// True if the service gave no usable answer, or if the catalogue can't be saved. Such a failure says nothing about the
/// asset, so the same request may succeed later.
bool IsOutage(const std::exception_ptr& failure);

/// Sends a request that creates something on the portal, and repeats it while the portal is busy. The portal may have
/// created the item even if it answered with an error. So `sendRequest` first has to delete what an earlier attempt
/// left there.
Task<> RetryWhileBusyAsync(std::function<Task<>()> sendRequest, std::stop_token stop);

/// Returns the text that the history shows as a job's result: "OK", "Canceled" or the reason for the failure.
QString GetResultTextForUser(const std::exception_ptr& failure);

void AddToHistory(HistoryItem job, const std::exception_ptr& failure);

/// Thrown when the catalogue can't be saved. The upload must not continue then: after a crash, the program would no
/// longer know what it has sent to the portal.
class NotSaved : public APIFatalException {
public:
    using APIFatalException::APIFatalException;
};

/// Saves the catalogue, and throws NotSaved if that fails. The upload saves what it is about to tell the portal, so
/// that the program still knows it after a crash.
Task<> SaveCatalogueOrThrowAsync();

} // namespace Velmora
