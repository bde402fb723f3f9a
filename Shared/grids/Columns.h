#pragma once

#include "grids/FastSort.h"
#include "grids/ShownValue.h"
#include "settings/ColumnDefs.h"

#include <algorithm>
#include <functional>
#include <vector>

namespace Velmora {

/// Reads the value of one column from a record.
template <typename T>
struct ColumnReader {
    ColumnID ID;
    ShownValue (*Value)(const T& record);
    /// Returns the value to sort by. Null if the column is sorted by the value that it shows.
    SortKey (*CustomSortKey)(const T& record) = nullptr;
    /// Reverses the sort direction. For example, AssetEditorialUseOnlyImg uses this, so that ascending order begins
    /// with the assets that have the icon.
    bool HighestFirst = false;

    SortKey GetSortKey(const T& record) const {
        return CustomSortKey ? CustomSortKey(record) : Value(record).GetSortKey();
    }
};

// Functions for defining columns, as in SaleColumns.cpp. `Member` is a member of the record (Sale) or of the struct
// with its stored fields (SaleFields).

template <auto Member, typename T>
decltype(auto) ReadMember(const T& record) {
    if constexpr (std::invocable<decltype(Member), const T&>)
        return std::invoke(Member, record);
    else
        return std::invoke(Member, record.Data());
}

/// Returns a member of the record as the value of its cell. A table of columns uses this function in entries such as
/// `{ColumnID::SaleAgent, Show<&Sale::Agent>}`.
template <auto Member, typename T>
ShownValue Show(const T& record) {
    return ReadMember<Member>(record);
}

/// Shows a time from the portal. These times are stored in UTC, so this function converts them to local time.
template <auto Member, typename T>
ShownValue ShowLocalTime(const T& record) {
    const std::optional<DateTime> time = ReadMember<Member>(record);
    return time ? ShownValue(time->ToLocal()) : ShownValue();
}

template <auto Member, typename T>
SortKey SortBy(const T& record) {
    return ReadMember<Member>(record);
}

/// Sorts IDs by their number. They are stored as texts, but most of them are numbers.
template <auto Member, typename T>
SortKey SortAsNumber(const T& record) {
    return SortKey::AsNumber(ReadMember<Member>(record));
}

/// All columns that lists of one kind of record can show: `Columns<Asset>::Value(asset, ColumnID::AssetTitle)`.
template <typename T>
class Columns {
public:
    /// Returns the columns, sorted by ID. Each kind of record has its own table: the one for assets is in
    /// AssetColumns.cpp.
    static const std::vector<ColumnReader<T>>& All();

    static const ColumnReader<T>* Find(ColumnID id) {
        const auto found = std::ranges::lower_bound(All(), id, {}, &ColumnReader<T>::ID);
        return found != All().end() && found->ID == id ? &*found : nullptr;
    }

    static const ColumnReader<T>* Find(QStringView property) {
        const auto found = std::ranges::find_if(
            All(), [&](const auto& column) { return ColumnDefs::Find(column.ID)->Property == property; });
        return found != All().end() ? &*found : nullptr;
    }

    /// Returns an empty value if the column belongs to another kind of record.
    static ShownValue Value(const T& record, ColumnID id) {
        const auto* column = Find(id);
        return column ? column->Value(record) : ShownValue();
    }

private:
    /// Adds the columns that several kinds of records share, and sorts all columns by ID, because Find expects that.
    static std::vector<ColumnReader<T>> JoinColumnsSortedByID(std::vector<ColumnReader<T>> ownColumns,
                                                              const std::vector<ColumnReader<T>>& sharedColumns = {}) {
        ownColumns.insert(ownColumns.end(), sharedColumns.begin(), sharedColumns.end());
        std::ranges::sort(ownColumns, {}, &ColumnReader<T>::ID);
        return ownColumns;
    }
};

#define VELMORA_COLUMNS(T)                                                                                             \
    template <>                                                                                                        \
    const std::vector<ColumnReader<T>>& Columns<T>::All()
VELMORA_COLUMNS(Asset);
VELMORA_COLUMNS(Batch);
VELMORA_COLUMNS(Board);
VELMORA_COLUMNS(Brief);
VELMORA_COLUMNS(HistoryItem);
VELMORA_COLUMNS(Release);
VELMORA_COLUMNS(Review);
VELMORA_COLUMNS(Sale);
VELMORA_COLUMNS(Statement);
VELMORA_COLUMNS(Term);
#undef VELMORA_COLUMNS

/// Sorts records by the column whose ColumnBase::Property is `property`. If there is no such column, the records keep
/// their order.
template <typename T>
class ColumnSort : public FastSort<T> {
public:
    ColumnSort(int direction, QStringView property) : ColumnSort(direction, Columns<T>::Find(property)) {}

private:
    ColumnSort(int direction, const ColumnReader<T>* column)
        : FastSort<T>(column && column->HighestFirst ? -direction : direction, MakeKeyReader(column)) {}

    static typename FastSort<T>::KeyReader MakeKeyReader(const ColumnReader<T>* column) {
        if (!column)
            return {};
        return [column](const T& record) { return column->GetSortKey(record); };
    }
};

} // namespace Velmora
