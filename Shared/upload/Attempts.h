#pragma once

#include "base/Failure.h"
#include "submission/HistoryItem.h"

namespace Velmora {

/// Work that gets three attempts, with growing pauses between them.
class Attempts {
public:
    /// How many have failed: 0 during the first.
    int Retry() const { return failed_; }

    bool IsLast() const { return failed_ == Most - 1; }

    /// Notes a failed attempt. False when that was the last, or another would not help.
    bool MayFollow(const std::exception_ptr& failure) { return ++failed_ < Most && IsWorthRetrying(failure); }

    Task<> PauseAsync(std::stop_token stop) const { return Delay(failed_ == 1 ? 3'000 : 10'000, std::move(stop)); }

    static bool IsWorthRetrying(const std::exception_ptr& failure);

private:
    static constexpr int Most = 3;

    int failed_ = 0;
};

/// Whether a request was answered with 404.
bool IsNotFound(const std::exception_ptr& failure);

/// What the history says of a job that ended with this failure, or without one.
QString ResultOf(const std::exception_ptr& failure);

void AddToHistory(HistoryItem job, const std::exception_ptr& failure);

/// Waits until the disk knows of what the portal was just told, for the next step rests on it. Throws APIFatalException
/// when the catalogue can't be saved.
Task<> RequireSavedAsync();

} // namespace Velmora
