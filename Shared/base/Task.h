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

/// Lets a task run on by itself. A failure other than a cancellation reaches OnForgottenFailure.
void Forget(Task<> task);

/// Where failures of forgotten tasks go. Set once at start-up.
void OnForgottenFailure(std::function<void(std::exception_ptr)> handler);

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

    void await_suspend(std::coroutine_handle<> waiting) {
        StartOnPool([this, waiting] {
            try {
                result.emplace(work());
            } catch (...) {
                failure = std::current_exception();
            }
            PostToMainThread([waiting] { waiting.resume(); });
        });
    }

    Result await_resume() {
        if (failure)
            std::rethrow_exception(failure);
        return std::move(*result);
    }
};

template <typename Result>
Task<Result> AwaitPool(std::function<Result()> work) {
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
    auto box = std::make_shared<Work>(std::move(work));
    if constexpr (std::is_void_v<Result>) {
        const auto run = [](std::function<bool()> wrapped) -> Task<> {
            co_await Detail::PoolAwaiter<bool>{std::move(wrapped)};
        };
        return run([box] {
            (*box)();
            return true;
        });
    } else {
        return Detail::AwaitPool<Result>([box] { return (*box)(); });
    }
}

/// A gate that one coroutine passes at a time, in the order of their coming: `const auto pass = co_await gate.Enter();`
/// Destroying the pass lets the next one in.
class Gate {
public:
    class Pass {
    public:
        explicit Pass(Gate* gate) : gate_(gate) {}

        Pass(Pass&& other) noexcept : gate_(std::exchange(other.gate_, nullptr)) {}

        Pass& operator=(Pass&& other) noexcept {
            std::swap(gate_, other.gate_);
            return *this;
        }

        ~Pass() {
            if (gate_)
                gate_->Leave();
        }

    private:
        Gate* gate_;
    };

    /// Throws TaskCancelled when the token stops the wait.
    Task<Pass> Enter(std::stop_token stop = {});

    bool IsTaken() const { return taken_; }

private:
    struct Waiter;
    void Leave();

    bool taken_ = false;
    std::deque<std::shared_ptr<Waiter>> waiting_;
};

} // namespace Velmora
