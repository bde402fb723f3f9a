#pragma once

#include "base/TimeSlice.h"

#include <memory>
#include <vector>

namespace Velmora {

/// A list of records, such as those that the user has selected. There may be a million of them, so functions share the
/// list instead of copying it.
template <typename T>
using SharedList = std::shared_ptr<const std::vector<std::shared_ptr<T>>>;

template <typename T>
SharedList<T> MakeSharedList(std::vector<std::shared_ptr<T>> records) {
    return std::make_shared<const std::vector<std::shared_ptr<T>>>(std::move(records));
}

/// Calls the action for each record. Does so in time slices, so that the program reacts to the user meanwhile.
template <typename T, typename Action>
Task<> ForEachInTimeSlices(SharedList<T> records, Action action) {
    // The caller has usually just created this list. For so many records, that takes as long as a whole time slice, so
    // let the program react to the user first.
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
