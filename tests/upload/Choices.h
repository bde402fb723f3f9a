#pragma once

#include <utility>

namespace Velmora {

/// Takes several choices from one random number, one after the other. No choice depends on another.
class Choices {
public:
    explicit Choices(int number) : rest_(number) {}

    /// Returns a number from 0 to `count` - 1.
    int Next(int count) { return std::exchange(rest_, rest_ / count) % count; }

private:
    int rest_;
};

} // namespace Velmora
