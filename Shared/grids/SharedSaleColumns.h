#pragma once

#include "agency/SaleAggregate.h"
#include "grids/Columns.h"

#include <utility>

namespace Velmora {

/// The columns about sales that assets, batches, terms and boards have in common. For each kind of record, the
/// ColumnIDs of these columns have the same order, without gaps.
class SharedSaleColumns {
public:
    static constexpr int Count = 26;

    /// Creates the columns for one kind of record. `GetSales` returns the sales of a record. `first` is the ID of the
    /// first column, which shows the royalties.
    template <typename T, auto GetSales>
    static std::vector<ColumnReader<T>> Create(ColumnID first) {
        return [&]<size_t... Indexes>(std::index_sequence<Indexes...>) {
            return std::vector<ColumnReader<T>>{{ColumnID(int(first) + int(Indexes)), [](const T& record) {
                                                     return GetValue(GetSales(record), Indexes);
                                                 }}...};
        }(std::make_index_sequence<Count>());
    }

private:
    static ShownValue GetValue(const SaleAggregate& sales, size_t index);
};

} // namespace Velmora
