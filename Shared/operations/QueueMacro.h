#pragma once

#include "base/Task.h"
#include "operations/Macro.h"
#include "runtime/VL.h"

#include <QSet>

#include <deque>

namespace Velmora {

enum class AppEvent;

/// A background operation that works through a queue, one item after the other, until nothing is left.
///
/// Its requests call Enqueue and then Start. The queue is not stored.
template <typename Item>
class QueueMacro : public Macro {
protected:
    /// Failures of an item are reported as this event; the next item is tried all the same.
    explicit QueueMacro(AppEvent itemFailed) : itemFailed_(itemFailed) {}

    /// Does the work for one item. Look its record up: it may be gone.
    virtual Task<> HandleAsync(Item item) = 0;

    /// Whether the next item may be taken now. If not, the queue waits for the next request.
    virtual bool CanHandleNext() { return true; }

    /// Called when the loop ends, just before the operation counts as idle.
    virtual void OnFinished() {}

    /// Appends the item. One that has a qHash is left out when it waits already.
    void Enqueue(const Item& item) {
        if constexpr (IsUnique) {
            if (queued_.contains(item))
                return;
            queued_.insert(item);
        }
        queue_.push_back(item);
    }

    /// For CanHandleNext.
    const Item& NextQueued() const { return queue_.front(); }

    /// Without the one at work.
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
        // Nothing suspends between the last look at the queue and the end of the run, so no item is left behind.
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
