#pragma once

#include "grids/SharedList.h"
#include "settings/Export.h"

#include <variant>

namespace Velmora {

class Asset;
class Batch;
class Board;
class Release;
class Sale;
class Statement;
class Term;

/// The records that the user wants to export from a list. Empty if the user has opened the export dialog from the main
/// menu.
class ExportItems {
public:
    ExportItems() = default;

    template <typename T>
    ExportItems(SharedList<T> records) : count_(records->size()), records_(std::move(records)) {}

    ExportType Type() const { return ExportType(records_.index()); }

    size_t Count() const { return count_; }

    /// Returns the records, or null if they are of another kind.
    template <typename T>
    SharedList<T> As() const {
        const auto* records = std::get_if<SharedList<T>>(&records_);
        return records ? *records : nullptr;
    }

private:
    size_t count_ = 0;
    /// The order of these types must match the numbers of ExportType, because Type() converts one to the other.
    std::variant<std::monostate, SharedList<Asset>, SharedList<Release>, SharedList<Batch>, SharedList<Term>,
                 SharedList<Board>, SharedList<Statement>, SharedList<Sale>>
        records_;
};

} // namespace Velmora
