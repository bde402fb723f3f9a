#pragma once

#include "base/Task.h"
#include "operations/Macro.h"
#include "runtime/VL.h"

#include <QSet>

#include <deque>

namespace Velmora {

enum class AppEvent;

/// The base class of operations that work through a queue, one item after the other.
///
/// A derived class calls Enqueue and then Start for each request. The queue isn't stored, so it is lost when the
/// program quits.
template <typename Item>
class QueueMacro : public Macro {
protected:
    /// If an item fails, the queue reports the failure as this event and goes on with the next item.
    explicit QueueMacro(AppEvent itemFailed) : itemFailed_(itemFailed) {}

    /// Processes one item. Its record may have been deleted since it was queued, so look it up first.
    virtual Task<> HandleAsync(Item item) = 0;

    /// True if the next item may be processed now. If not, the queue stops until the next call of Start.
    virtual bool CanHandleNext() { return true; }

    /// Called when the queue stops. Running() is still true at that time.
    virtual void OnFinished() {}

    /// Appends the item. If its type has a qHash, an item that is already waiting isn't added twice.
    void Enqueue(const Item& item) {
        if constexpr (IsUnique) {
            if (queued_.contains(item))
                return;
            queued_.insert(item);
        }
        queue_.push_back(item);
    }

    /// Returns the next item, so that CanHandleNext can check it. Call this only while the queue has items.
    const Item& NextQueued() const { return queue_.front(); }

    /// How many items are waiting. The item that is being processed doesn't count.
    qsizetype CountQueued() const { return qsizetype(queue_.size()); }

    void ClearQueue() {
        queue_.clear();
        queued_ = {};
    }

    void Start() {
        if (!Running())
            Forget(ProcessQueueAsync());
    }

private:
    static constexpr bool IsUnique = requires(const Item& item) { qHash(item); };

    Task<> ProcessQueueAsync() {
        const Run run(*this);
        // Don't add a co_await after this loop. An item that is queued during such a wait would stay in the queue,
        // because Start does nothing during a run.
        while (!queue_.empty() && CanHandleNext()) {
            const Item item = std::move(queue_.front());
            queue_.pop_front();
            if constexpr (IsUnique)
                queued_.remove(item);
            try {
                co_await HandleAsync(item);
            } catch (const TaskCancelled&) {
                continue;
            } catch (...) {
                VL::ReportAppEvent(itemFailed_, std::current_exception());
            }
        }
        OnFinished();
    }

    AppEvent itemFailed_;
    std::deque<Item> queue_;
    std::conditional_t<IsUnique, QSet<Item>, bool> queued_ = {};
};

} // namespace Velmora
