#pragma once

#include "base/Clock.h"
#include "base/Task.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"

#include <QUuid>

#include <optional>
#include <vector>

namespace Velmora {

/// Why a view is refreshed.
enum class ThrottleReason {
    /// Another set of items is shown.
    OtherItems = 0,
    /// The data of the shown items changed.
    DataChanged = 1,
    /// Only the view itself changed: another tab, size or language.
    ViewChanged = 2,
};

/// Passes requests on once none has come for a while. Equal ones in a row count as one.
class EventThrottler {
public:
    using EventAction = std::function<void(ThrottleReason, std::optional<QUuid>)>;

    EventThrottler(EventAction action, int milliseconds);

    void EventOccurred(ThrottleReason reason, std::optional<QUuid> id = {});

private:
    struct ThrottleArgs {
        ThrottleReason reason;
        std::optional<QUuid> id;

        bool operator==(const ThrottleArgs&) const = default;
    };

    void HandleWaitingEvents();

    EventAction action_;
    int milliseconds_;
    std::vector<ThrottleArgs> waiting_;
    Timer timer_;
};

/// Runs an action once, some time after the latest start.
class SmartDelay {
public:
    SmartDelay(qint64 milliseconds, std::function<void()> action);

    void Start() { timer_.Start(milliseconds_); }

    /// The action does not run.
    void Cancel() { timer_.Stop(); }

    bool IsWaiting() const { return timer_.IsActive(); }

    /// An action that waits runs now.
    void Stop();

private:
    qint64 milliseconds_;
    std::function<void()> action_;
    Timer timer_;
};

/// Prepares what a view shows of some items on the pool, one request at a time, and shows it then. Of the requests that
/// come meanwhile only the latest is kept. T is a value that the pool may read, such as a record's shared fields. It
/// stands ready for views that take long to prepare.
template <typename T, typename V = void>
class ItemThrottler;

/// Any item throttler, whatever it prepares.
template <typename T>
class ItemThrottler<T, void> {
public:
    virtual ~ItemThrottler() = default;
    virtual void ItemsChanged(ThrottleReason reason, std::vector<T> items, std::optional<QUuid> id = {}) = 0;
};

template <typename T, typename V>
class ItemThrottler final : public ItemThrottler<T> {
public:
    using ItemPrepare = std::function<V(ThrottleReason, const std::vector<T>&)>;
    /// After a failed preparation it gets an empty value.
    using ItemAction = std::function<void(ThrottleReason, V, std::optional<QUuid>)>;

    ItemThrottler(ItemPrepare prepare, ItemAction show) : state_(std::make_shared<State>()) {
        state_->prepare = std::move(prepare);
        state_->show = std::move(show);
    }

    ~ItemThrottler() override { state_->show = nullptr; }
    Q_DISABLE_COPY_MOVE(ItemThrottler)

    void ItemsChanged(ThrottleReason reason, std::vector<T> items, std::optional<QUuid> id = {}) override {
        state_->waiting = Request{reason, std::move(items), id};
        if (!std::exchange(state_->isBusy, true))
            Forget(Work(state_));
    }

private:
    struct Request {
        ThrottleReason reason;
        std::vector<T> items;
        std::optional<QUuid> id;
    };

    struct State {
        ItemPrepare prepare;
        ItemAction show;
        std::optional<Request> waiting;
        bool isBusy = false;
    };

    static Task<> Work(std::shared_ptr<State> state) {
        while (state->waiting && state->show) {
            const auto request = std::make_shared<const Request>(*std::exchange(state->waiting, {}));
            V value = co_await OnPool([prepare = state->prepare, request]() -> V {
                try {
                    return prepare(request->reason, request->items);
                } catch (...) {
                    return V();
                }
            });
            Env::Platform().InvokeOnMainThread([&] {
                // The throttler and its view may be gone by now, or go while this shows.
                if (const auto show = state->show)
                    show(request->reason, std::move(value), request->id);
            });
        }
        state->isBusy = false;
    }

    std::shared_ptr<State> state_;
};

} // namespace Velmora
