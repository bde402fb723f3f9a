#pragma once

#include "backend/APIExceptions.h"
#include "base/Failure.h"
#include "submission/HistoryItem.h"

namespace Velmora {

/// Work that gets another attempt after each of these pauses, in milliseconds.
class RetrySchedule {
public:
    explicit RetrySchedule(std::vector<qint64> pauses = {3'000, 10'000}) : pauses_(std::move(pauses)) {}

    /// How many have failed: 0 during the first.
    int GetRetryNumber() const { return failureCount_; }

    bool IsLastAttempt() const { return failureCount_ == int(pauses_.size()); }

    /// Notes a failed attempt. False when that was the last, or another would not help. `helps` is for who knows that
    /// it would.
    bool ShouldRetryAfter(const std::exception_ptr& failure, bool forceRetry = false) {
        return failureCount_++ < int(pauses_.size()) && (forceRetry || IsWorthRetrying(failure));
    }

    Task<> PauseAsync(std::stop_token stop) const { return Delay(pauses_[size_t(failureCount_) - 1], std::move(stop)); }

    static bool IsWorthRetrying(const std::exception_ptr& failure);

private:
    std::vector<qint64> pauses_;
    int failureCount_ = 0;
};

/// Whether a request was answered with 404, or with 410.
bool IsNotFound(const std::exception_ptr& failure);

/// Whether a request was answered, with a refusal that may pass.
bool IsTemporaryRefusal(const std::exception_ptr& failure);

/// Whether it says nothing about what was asked for: the portal has not answered, or the catalogue can't be saved.
bool IsOutage(const std::exception_ptr& failure);

/// Asks again while the portal is busy, as the client does by itself with other requests. This is for what must not be
/// made twice: each time, `ask` first looks what came of the one before.
Task<> RetryWhileBusyAsync(std::function<Task<>()> sendRequest, std::stop_token stop);

/// What the history says of a job that ended with this failure, or without one.
QString GetResultText(const std::exception_ptr& failure);

void AddToHistory(HistoryItem job, const std::exception_ptr& failure);

/// The catalogue can't be saved, and nothing may rest on what it holds.
class NotSaved : public APIFatalException {
public:
    using APIFatalException::APIFatalException;
};

/// Waits until the disk knows of what the portal was just told, for the next step rests on it. Throws NotSaved.
Task<> SaveOrThrowAsync();

} // namespace Velmora
