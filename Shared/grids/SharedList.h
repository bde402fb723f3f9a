#pragma once

#include "base/TimeSlice.h"

#include <memory>
#include <vector>

namespace Velmora {

/// The records that are selected in a list. There may be a million, so they are shared and never copied.
template <typename T>
using SharedList = std::shared_ptr<const std::vector<std::shared_ptr<T>>>;

template <typename T>
SharedList<T> MakeSharedList(std::vector<std::shared_ptr<T>> records) {
    return std::make_shared<const std::vector<std::shared_ptr<T>>>(std::move(records));
}

/// Calls an action with each of them, and answers the user in between.
template <typename T, typename Action>
Task<> ForEachInTimeSlices(SharedList<T> records, Action action) {
    // To list so many has just taken the time of a turn.
    if (records->size() > 10'000)
        co_await Yield();
    TimeSlice timeSlice;
    for (const auto& record : *records) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        action(record);
    }
}

} // namespace Velmora
