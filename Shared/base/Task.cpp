/*
 * Coroutines are suspended here and resumed later on the main thread. Delay and LockAsync leave
 * their handle in a shared Waker, which a timer, an unlock or a stop request resumes. A stop
 * request may come from another thread, so it takes the detour through PostToMainThread. Once
 * resumed, the coroutine finds out itself what woke it: Delay looks at its token, LockAsync at
 * hasLock. Failures of forgotten tasks go to one handler, and to the log until that is set.
 */
#include "base/Task.h"

#include "base/Clock.h"
#include "base/FailureHandler.h"
#include "base/ThreadPool.h"

#include <QCoreApplication>
#include <QThread>

namespace Velmora {

namespace {

std::function<void(std::exception_ptr)>& GetForgottenFailureHandler() {
    static std::function<void(std::exception_ptr)> handler;
    return handler;
}

void ReportForgottenFailure(std::exception_ptr failure) {
    if (GetForgottenFailureHandler())
        GetForgottenFailureHandler()(std::move(failure));
    else
        qWarning("A task failed: %s", qPrintable(GetMessage(failure)));
}

Task<> WaitAndReportFailure(Task<> task) {
    std::exception_ptr failure;
    try {
        co_await std::move(task);
    } catch (const TaskCancelled&) {
        co_return;
    } catch (...) {
        failure = std::current_exception();
    }
    // The handler runs after the catch block, on a kept pointer. Cancelled tasks have returned by
    // now, so they go unreported.
    if (failure)
        ReportForgottenFailure(std::move(failure));
}

/// Resumes a waiting coroutine once. A timer and a stop request may both try to resume it; only the first one succeeds.
struct Waker {
    std::coroutine_handle<> coroutine;

    void Resume() {
        // The handle is cleared before the call, because the resumed coroutine may run on to its
        // end, and a second Resume must then find null.
        if (coroutine)
            std::exchange(coroutine, nullptr).resume();
    }
};

struct DelayAwaiter {
    qint64 milliseconds;
    std::stop_token stop;
    // Shared with both callbacks, since a posted wake-up may still be queued when this awaiter is
    // gone.
    std::shared_ptr<Waker> waker = std::make_shared<Waker>();
    Timer timer = {};
    std::optional<std::stop_callback<std::function<void()>>> onStop = {};

    bool await_ready() const noexcept { return stop.stop_requested(); }

    void await_suspend(std::coroutine_handle<> coroutine) {
        waker->coroutine = coroutine;
        timer.SetAction([wake = waker] { wake->Resume(); });
        timer.Start(milliseconds);
        // The callback runs on the thread that requests the stop, or right inside emplace if the
        // stop has come by now. Posting keeps the coroutine from resuming there.
        if (stop.stop_possible())
            onStop.emplace(stop, [wake = waker] { PostToMainThread([wake] { wake->Resume(); }); });
    }

    // If the time is up but a stop was requested before the coroutine resumed, the stop wins.
    void await_resume() const { ThrowIfStopped(stop); }
};

struct YieldAwaiter {
    bool await_ready() const noexcept { return false; }

    void await_suspend(std::coroutine_handle<> coroutine) const {
        PostToMainThread([coroutine] { coroutine.resume(); });
    }

    void await_resume() const noexcept {}
};

} // namespace

void Forget(Task<> task) {
    WaitAndReportFailure(std::move(task)); // NOLINT(bugprone-unused-return-value): this task never throws.
}

void SetForgottenFailureHandler(std::function<void(std::exception_ptr)> handler) {
    GetForgottenFailureHandler() = std::move(handler);
}

void ThrowIfStopped(const std::stop_token& stop) {
    if (stop.stop_requested())
        throw TaskCancelled();
}

Task<> Delay(qint64 milliseconds, std::stop_token stop) {
    co_await DelayAwaiter{milliseconds, std::move(stop)};
}

Task<> Yield() {
    co_await YieldAwaiter{};
}

void PostToMainThread(std::function<void()> action) {
    // Without an application object there is no event loop to post to, and the action is dropped.
    if (auto* application = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            application, [action = std::move(action)] { RunAndReportFailure(action); }, Qt::QueuedConnection);
}

bool IsMainThread() {
    const auto* application = QCoreApplication::instance();
    return !application || application->thread() == QThread::currentThread();
}

void Detail::StartOnPool(std::function<void()> work) {
    ThreadPool::Start(std::move(work));
}

struct AsyncMutex::Waiter : Waker {
    bool hasLock = false;
};

Task<AsyncMutex::Guard> AsyncMutex::LockAsync(std::stop_token stop) {
    struct Awaiter {
        std::shared_ptr<Waiter> waiter;
        std::stop_token stop;
        std::optional<std::stop_callback<std::function<void()>>> onStop = {};

        bool await_ready() const noexcept { return false; }

        void await_suspend(std::coroutine_handle<> coroutine) {
            waiter->coroutine = coroutine;
            if (!stop.stop_possible())
                return;
            onStop.emplace(stop, [waiter = waiter] { PostToMainThread([waiter] { waiter->Resume(); }); });
        }

        void await_resume() const noexcept {}
    };

    ThrowIfStopped(stop);
    if (!std::exchange(isLocked_, true))
        co_return Guard(this);
    const auto waiter = std::make_shared<Waiter>();
    waiters_.push_back(waiter);
    co_await Awaiter{waiter, std::move(stop)};
    // The flag decides, not the waker. If Unlock has handed over the lock and a stop request
    // resumes the waiter first, it still takes the lock; throwing would leave the mutex locked for
    // good.
    if (!waiter->hasLock) {
        std::erase(waiters_, waiter);
        throw TaskCancelled();
    }
    co_return Guard(this);
}

void AsyncMutex::Unlock() {
    while (!waiters_.empty()) {
        const auto next = waiters_.front();
        waiters_.pop_front();
        if (!next->coroutine)
            continue;
        // isLocked_ stays true during the handover, so a coroutine that calls LockAsync before the
        // posted Resume has to queue up.
        next->hasLock = true;
        PostToMainThread([next] { next->Resume(); });
        return;
    }
    isLocked_ = false;
}

} // namespace Velmora
