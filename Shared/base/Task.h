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

/// The return type of asynchronous functions. Such a function is a coroutine. It starts at once, runs on the main
/// thread, and its caller waits for the result with `co_await`:
///
///     Task<QString> GetAccountNameAsync(HttpClient client) {
///         const HttpResponse answer = co_await client.Send({.address = "account"});
///         co_return QString::fromUtf8(answer.body);
///     }
///
/// Pass parameters by value, and make sure that everything the coroutine uses outlives it. Await each task, or pass it
/// to Forget.
template <typename T = void>
using Task = QCoro::Task<T>;

/// Lets a task run without waiting for it. If it throws an exception other than TaskCancelled, the function that was
/// passed to SetForgottenFailureHandler gets the exception.
void Forget(Task<> task);

/// Sets the function that gets the exceptions of forgotten tasks. Called once, when the program starts.
void SetForgottenFailureHandler(std::function<void(std::exception_ptr)> handler);

/// Throws TaskCancelled if somebody has requested a stop through this token.
void ThrowIfStopped(const std::stop_token& stop);

/// Waits without blocking the thread. Throws TaskCancelled as soon as the token requests a stop.
Task<> Delay(qint64 milliseconds, std::stop_token stop = {});

/// Lets the main thread process other events, such as clicks, before the coroutine continues.
Task<> Yield();

/// Queues an action for the main thread and returns at once. Any thread may call this. If the action throws an
/// exception, RunAndReportFailure reports it.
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

/// Runs a function on a thread of the pool, so that the main thread stays free:
///
///     const QByteArray digest = co_await OnPool([bytes] { return ComputeDigest(bytes); });
///
/// The function gets copies of its data and returns its result. It must not access anything that belongs to the main
/// thread. If it throws, the `co_await` throws the same exception. The function starts at once, so several can run in
/// parallel before the first is awaited.
template <typename Work>
auto OnPool(Work work) -> Task<std::invoke_result_t<Work>> {
    using Result = std::invoke_result_t<Work>;
    // std::function copies its content, but the work may own objects that can only be moved. So all copies share one
    // object.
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

/// A mutex for coroutines on the main thread. A coroutine has the lock as long as its guard exists:
///
///     const auto guard = co_await mutex.LockAsync();
///
/// Waiting coroutines get the lock in the order in which they asked for it.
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

    /// Waits for the lock. Throws TaskCancelled if the token requests a stop first.
    Task<Guard> LockAsync(std::stop_token stop = {});

    bool IsLocked() const { return isLocked_; }

private:
    struct Waiter;
    void Unlock();

    bool isLocked_ = false;
    std::deque<std::shared_ptr<Waiter>> waiters_;
};

} // namespace Velmora
