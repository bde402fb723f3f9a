#pragma once

#include "base/DateTime.h"

#include <QHash>

#include <algorithm>
#include <optional>
#include <vector>

namespace Velmora {

/// Counts how many of the selected assets have each value of a field.
template <typename T>
class DigestMulti {
public:
    struct Entry {
        T value;
        int count;
    };

    void Add(const T& value) { ++FindOrAdd(value).count; }

    /// Adds a value without counting the asset that has it. So the keyword pane can list the terms of all selected
    /// assets, but count only assets that can be edited.
    void AddZero(const T& value) { FindOrAdd(value); }

    /// Returns the values, the most frequent first. Values with the same count stay in the order in which they were
    /// added.
    const std::vector<Entry>& Values() const {
        if (sorted_.size() != entries_.size() || !isSorted_) {
            sorted_ = entries_;
            std::ranges::stable_sort(sorted_, std::greater(), &Entry::count);
            isSorted_ = true;
        }
        return sorted_;
    }

    bool Single() const { return entries_.size() == 1; }

    bool Multiple() const { return entries_.size() > 1; }

    /// Returns the only value. If there are several or none, returns the type's default.
    T Value() const { return Single() ? entries_.front().value : T(); }

    /// Returns the only date, or nullopt if the dates differ or no asset has a date.
    std::optional<DateTime> DateValue() const
        requires std::same_as<T, DateTime>
    {
        const DateTime date = Value();
        return date.IsEmpty() ? std::nullopt : std::optional(date);
    }

private:
    Entry& FindOrAdd(const T& value) {
        isSorted_ = false;
        // Assets that follow each other often have the same value, so compare with the last one first.
        if (!entries_.empty() && entries_[lastIndex_].value == value)
            return entries_[lastIndex_];
        const auto found = indexes_.constFind(value);
        if (found != indexes_.cend()) {
            lastIndex_ = *found;
        } else {
            lastIndex_ = entries_.size();
            indexes_.insert(value, lastIndex_);
            entries_.push_back({value, 0});
        }
        return entries_[lastIndex_];
    }

    QHash<T, size_t> indexes_;
    std::vector<Entry> entries_;
    size_t lastIndex_ = 0;
    mutable std::vector<Entry> sorted_;
    mutable bool isSorted_ = false;
};

/// Counts in how many of the selected assets a field is on, and in how many it is off.
struct DigestBool {
    int TrueCount = 0;
    int FalseCount = 0;

    void Add(bool value) { ++(value ? TrueCount : FalseCount); }

    bool Indeterminate() const { return TrueCount > 0 && FalseCount > 0; }

    /// Returns whether the field is on, or nullopt if the assets differ.
    std::optional<bool> State() const { return Indeterminate() ? std::nullopt : std::optional(TrueCount > 0); }
};

} // namespace Velmora
