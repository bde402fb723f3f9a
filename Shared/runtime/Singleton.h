#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace Velmora {

/// Keeps track of all objects that Singleton has created.
class Singletons {
public:
    /// Destroys all singletons. The next use creates new ones. Only tests call this.
    static void DestroyAll() {
        for (const auto& destroy : std::exchange(destroyers_, {}))
            destroy();
    }

private:
    template <typename T>
    friend class Singleton;

    static inline std::vector<std::function<void()>> destroyers_;
};

/// The only object of its class, such as the client of a service: `Singleton<AZU>::Instance()`. It is created when it
/// is first used. Main thread only.
template <typename T>
class Singleton {
public:
    static T& Instance() {
        if (!instance_) {
            instance_ = std::make_unique<T>();
            Singletons::destroyers_.push_back([] { instance_.reset(); });
        }
        return *instance_;
    }

private:
    static inline std::unique_ptr<T> instance_;
};

} // namespace Velmora
