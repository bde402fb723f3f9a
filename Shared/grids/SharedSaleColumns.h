#pragma once

#include "agency/SaleAggregate.h"
#include "grids/Columns.h"

#include <utility>

namespace Velmora {

/// The figures that the lists of assets, batches, terms and boards show of sales, in the order of their columns.
/// `first` is the royalty's.
class SharedSaleColumns {
public:
    static constexpr int Count = 26;

    /// `Of` gives the sales of a record.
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
