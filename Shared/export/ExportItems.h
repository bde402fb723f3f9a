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

/// The records that a list hands to the export, or none when it is opened from the menu.
class ExportItems {
public:
    ExportItems() = default;

    template <typename T>
    ExportItems(SharedList<T> records) : count_(records->size()), records_(std::move(records)) {}

    ExportType Type() const { return ExportType(records_.index()); }

    size_t Count() const { return count_; }

    /// None unless they are of that kind.
    template <typename T>
    SharedList<T> As() const {
        const auto* records = std::get_if<SharedList<T>>(&records_);
        return records ? *records : nullptr;
    }

private:
    size_t count_ = 0;
    /// In the order of ExportType's numbers.
    std::variant<std::monostate, SharedList<Asset>, SharedList<Release>, SharedList<Batch>, SharedList<Term>,
                 SharedList<Board>, SharedList<Statement>, SharedList<Sale>>
        records_;
};

} // namespace Velmora
