#pragma once

#include "base/Event.h"

#include <utility>

namespace Velmora {

/// The base of every view-model and of every control adapter. The desktop builds a view-model, hands it its controls
/// and calls Load, then its ModelToView; Unload ends what Load began.
class VM {
public:
    VM() = default;
    VM(const VM&) = delete;
    VM& operator=(const VM&) = delete;
    virtual ~VM() = default;

    void Load() {
        if (!std::exchange(loaded_, true))
            OnLoad();
    }

    void Unload() {
        if (std::exchange(loaded_, false))
            OnUnload();
    }

    bool IsLoaded() const { return loaded_; }

    /// Whether events are dropped just now.
    bool Silent() const { return silent_ > 0; }

protected:
    /// The place to listen to controls, records and operations.
    virtual void OnLoad() {}

    /// Drops exactly what OnLoad attached.
    virtual void OnUnload() {}

    /// Runs an action whose events are dropped. Calls may nest, and the action may throw.
    template <typename Action>
    void DoSilent(Action action) {
        struct Scope {
            int& depth;

            explicit Scope(int& counter) : depth(counter) { ++depth; }

            ~Scope() { --depth; }
        };

        const Scope scope(silent_);
        action();
    }

    template <typename... Args>
    void DoEvent(const Event<Args...>& event, const Args&... args) const {
        if (!Silent())
            event(args...);
    }

private:
    int silent_ = 0;
    bool loaded_ = false;
};

} // namespace Velmora
