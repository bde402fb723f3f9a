#pragma once

#include "base/Clock.h"
#include "base/Task.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"

#include <QUuid>

#include <optional>
#include <vector>

namespace Velmora {

/// Why a view is updated.
enum class ThrottleReason {
    /// The view shows other items.
    OtherItems = 0,
    /// The data of the shown items have changed.
    DataChanged = 1,
    /// Only the view itself has changed, for example its size or language.
    ViewChanged = 2,
};

/// Collects events, and passes them on when no further event has occurred for a while. Equal events in a row are passed
/// on only once.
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

/// Runs an action once, some time after the last call of Start. Unlike a Timer, it can also run a waiting action
/// immediately.
class SmartDelay {
public:
    SmartDelay(qint64 milliseconds, std::function<void()> action);

    void Start() { timer_.Start(milliseconds_); }

    /// Stops waiting without running the action.
    void Cancel() { timer_.Stop(); }

    bool IsWaiting() const { return timer_.IsActive(); }

    /// If the action is waiting, runs it now.
    void Stop();

private:
    qint64 milliseconds_;
    std::function<void()> action_;
    Timer timer_;
};

/// Updates a view that shows some items of type T. A pool thread prepares a value of type V from the items, and then
/// the main thread shows it. Nothing may change the items while the pool thread reads them. If ItemsChanged is called
/// several times meanwhile, only the latest call counts. So far, only tests use this class.
template <typename T, typename V = void>
class ItemThrottler;

/// The base class of all item throttlers for items of type T, whatever the type V of the prepared value is.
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
    /// Shows the prepared value. If the preparation has failed, the value is an empty one.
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
            Forget(PrepareAndShowItemsAsync(state_));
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

    static Task<> PrepareAndShowItemsAsync(std::shared_ptr<State> state) {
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
                // The throttler may have been destroyed meanwhile, or `show` may destroy it. So call a copy of the
                // function.
                if (const auto show = state->show)
                    show(request->reason, std::move(value), request->id);
            });
        }
        state->isBusy = false;
    }

    std::shared_ptr<State> state_;
};

} // namespace Velmora
