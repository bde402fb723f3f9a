#include "base/Task.h"

#include "base/Clock.h"
#include "base/Contained.h"
#include "base/Pool.h"

#include <QCoreApplication>
#include <QThread>

namespace Velmora {

namespace {

std::function<void(std::exception_ptr)>& ForgottenFailure() {
    static std::function<void(std::exception_ptr)> handler;
    return handler;
}

void ReportForgotten(std::exception_ptr failure) {
    if (ForgottenFailure())
        ForgottenFailure()(std::move(failure));
    else
        qWarning("A task failed: %s", qPrintable(MessageOf(failure)));
}

Task<> Watch(Task<> task) {
    std::exception_ptr failure;
    try {
        co_await std::move(task);
    } catch (const TaskCancelled&) {
        co_return;
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure)
        ReportForgotten(std::move(failure));
}

/// What a waiting coroutine shares with whatever may wake it: only the first one does.
struct Wake {
    std::coroutine_handle<> waiting;

    void Resume() {
        if (waiting)
            std::exchange(waiting, nullptr).resume();
    }
};

struct DelayAwaiter {
    qint64 milliseconds;
    std::stop_token stop;
    std::shared_ptr<Wake> wake = std::make_shared<Wake>();
    Timer timer = {};
    std::optional<std::stop_callback<std::function<void()>>> onStop = {};

    bool await_ready() const noexcept { return stop.stop_requested(); }

    void await_suspend(std::coroutine_handle<> waiting) {
        wake->waiting = waiting;
        timer.SetAction([wake = wake] { wake->Resume(); });
        timer.Start(milliseconds);
        if (stop.stop_possible())
            onStop.emplace(stop, [wake = wake] { PostToMainThread([wake] { wake->Resume(); }); });
    }

    void await_resume() const { ThrowIfStopped(stop); }
};

struct YieldAwaiter {
    bool await_ready() const noexcept { return false; }

    void await_suspend(std::coroutine_handle<> waiting) const {
        PostToMainThread([waiting] { waiting.resume(); });
    }

    void await_resume() const noexcept {}
};

} // namespace

void Forget(Task<> task) {
    Watch(std::move(task)); // NOLINT(bugprone-unused-return-value): it catches its own failure.
}

void OnForgottenFailure(std::function<void(std::exception_ptr)> handler) {
    ForgottenFailure() = std::move(handler);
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
    if (auto* application = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            application, [action = std::move(action)] { RunContained(action); }, Qt::QueuedConnection);
}

bool IsMainThread() {
    const auto* application = QCoreApplication::instance();
    return !application || application->thread() == QThread::currentThread();
}

void Detail::StartOnPool(std::function<void()> work) {
    Pool::Start(std::move(work));
}

struct Gate::Waiter : Wake {
    bool entered = false;
};

Task<Gate::Pass> Gate::Enter(std::stop_token stop) {
    struct Awaiter {
        std::shared_ptr<Waiter> waiter;
        std::stop_token stop;
        std::optional<std::stop_callback<std::function<void()>>> onStop = {};

        bool await_ready() const noexcept { return false; }

        void await_suspend(std::coroutine_handle<> waiting) {
            waiter->waiting = waiting;
            if (!stop.stop_possible())
                return;
            onStop.emplace(stop, [waiter = waiter] { PostToMainThread([waiter] { waiter->Resume(); }); });
        }

        void await_resume() const noexcept {}
    };

    ThrowIfStopped(stop);
    if (!std::exchange(taken_, true))
        co_return Pass(this);
    const auto waiter = std::make_shared<Waiter>();
    waiting_.push_back(waiter);
    co_await Awaiter{waiter, std::move(stop)};
    if (!waiter->entered) {
        std::erase(waiting_, waiter);
        throw TaskCancelled();
    }
    co_return Pass(this);
}

void Gate::Leave() {
    while (!waiting_.empty()) {
        const auto next = waiting_.front();
        waiting_.pop_front();
        if (!next->waiting)
            continue;
        next->entered = true;
        PostToMainThread([next] { next->Resume(); });
        return;
    }
    taken_ = false;
}

} // namespace Velmora
