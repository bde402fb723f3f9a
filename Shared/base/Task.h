#pragma once

#include "base/Exception.h"

#include <QCoroTask>

#include <coroutine>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <utility>

namespace Velmora {

/// What an asynchronous function returns. It starts at once, runs on the main thread and is awaited with `co_await`.
///
/// Take parameters by value, and let nothing that the coroutine uses end before it. Await what you start, or hand it
/// to Forget.
template <typename T = void>
using Task = QCoro::Task<T>;

/// Lets a task run on by itself. A failure other than a cancellation reaches SetForgottenFailureHandler.
void Forget(Task<> task);

/// Where failures of forgotten tasks go. Set once at start-up.
void SetForgottenFailureHandler(std::function<void(std::exception_ptr)> handler);

/// Throws TaskCancelled when the token was told to stop.
void ThrowIfStopped(const std::stop_token& stop);

/// Waits without holding a thread. Throws TaskCancelled when the token stops it.
Task<> Delay(qint64 milliseconds, std::stop_token stop = {});

/// Lets the main thread do what else is due, and goes on then.
Task<> Yield();

/// Runs an action on the main thread as soon as its event loop gets to it. Any thread may ask.
void PostToMainThread(std::function<void()> action);

bool IsMainThread();

namespace Detail {

void StartOnPool(std::function<void()> work);

template <typename Result>
struct PoolAwaiter {
    std::function<Result()> work;
    std::optional<Result> result = {};
    std::exception_ptr failure = nullptr;

    bool await_ready() const noexcept { return false; }

    void await_suspend(std::coroutine_handle<> coroutine) {
        StartOnPool([this, coroutine] {
            try {
                result.emplace(work());
            } catch (...) {
                failure = std::current_exception();
            }
            PostToMainThread([coroutine] { coroutine.resume(); });
        });
    }

    Result await_resume() {
        if (failure)
            std::rethrow_exception(failure);
        return std::move(*result);
    }
};

template <typename Result>
Task<Result> RunOnPool(std::function<Result()> work) {
    co_return co_await PoolAwaiter<Result>{std::move(work)};
}

} // namespace Detail

/// Runs work on a pool thread: `const auto hash = co_await OnPool([bytes] { return HashOf(bytes); });`
/// It gets values and returns values; it touches nothing that lives on the main thread. What it throws is thrown at
/// the `co_await`. It starts at once, so several can run side by side before the first is awaited.
template <typename Work>
auto OnPool(Work work) -> Task<std::invoke_result_t<Work>> {
    using Result = std::invoke_result_t<Work>;
    // A shared box, since std::function copies and the work may hold what can only be moved.
    auto sharedWork = std::make_shared<Work>(std::move(work));
    if constexpr (std::is_void_v<Result>) {
        const auto run = [](std::function<bool()> action) -> Task<> {
            co_await Detail::PoolAwaiter<bool>{std::move(action)};
        };
        return run([sharedWork] {
            (*sharedWork)();
            return true;
        });
    } else {
        return Detail::RunOnPool<Result>([sharedWork] { return (*sharedWork)(); });
    }
}

/// A gate that one coroutine passes at a time, in the order of their coming: `const auto pass = co_await gate.Enter();`
/// Destroying the pass lets the next one in.
class AsyncMutex {
public:
    class Guard {
    public:
        explicit Guard(AsyncMutex* mutex) : mutex_(mutex) {}

        Guard(Guard&& other) noexcept : mutex_(std::exchange(other.mutex_, nullptr)) {}

        Guard& operator=(Guard&& other) noexcept {
            std::swap(mutex_, other.mutex_);
            return *this;
        }

        ~Guard() {
            if (mutex_)
                mutex_->Unlock();
        }

    private:
        AsyncMutex* mutex_;
    };

    /// Throws TaskCancelled when the token stops the wait.
    Task<Guard> LockAsync(std::stop_token stop = {});

    bool IsLocked() const { return isLocked_; }

private:
    struct Waiter;
    void Unlock();

    bool isLocked_ = false;
    std::deque<std::shared_ptr<Waiter>> waiters_;
};

} // namespace Velmora
