#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace Velmora {

/// The clients of the outside services, each made when it is first used.
class Singletons {
public:
    /// Drops them all, so that the next use makes new ones. For tests.
    static void DestroyAll() {
        for (const auto& destroy : std::exchange(destroyers_, {}))
            destroy();
    }

private:
    template <typename T>
    friend class Singleton;

    static inline std::vector<std::function<void()>> destroyers_;
};

/// The one object of its class: `Singleton<AZU>::Instance()`. Main thread only.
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
