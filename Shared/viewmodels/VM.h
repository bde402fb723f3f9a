#pragma once

#include "base/Event.h"

#include <utility>

namespace Velmora {

/// The base class of view-models and control adapters. The code in MacApp/ creates a view-model with its controls and
/// calls Load, and then ModelToView if there is such a function. Unload disconnects the events again.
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

    /// True while the object suppresses its events.
    bool Silent() const { return silent_ > 0; }

protected:
    /// Connects the events of controls, records and operations.
    virtual void OnLoad() {}

    /// Disconnects everything that OnLoad has connected.
    virtual void OnUnload() {}

    /// Runs an action. Until it has finished, DoEvent raises no events of this object. Calls may be nested, and the
    /// action may throw.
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
