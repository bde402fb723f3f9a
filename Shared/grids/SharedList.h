#pragma once

#include "base/TimeSlice.h"

#include <memory>
#include <vector>

namespace Velmora {

/// The records that are selected in a list. There may be a million, so functions share this list and never copy it.
template <typename T>
using SharedList = std::shared_ptr<const std::vector<std::shared_ptr<T>>>;

template <typename T>
SharedList<T> MakeSharedList(std::vector<std::shared_ptr<T>> records) {
    return std::make_shared<const std::vector<std::shared_ptr<T>>>(std::move(records));
}

/// Calls the action for each record. Does so in time slices, so that the program reacts to the user meanwhile.
template <typename T, typename Action>
Task<> ForEachInTimeSlices(SharedList<T> records, Action action) {
    // The caller has just created this long list, which takes as long as a time slice. So let the program react first.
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
