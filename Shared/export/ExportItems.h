#pragma once

#include "grids/Selected.h"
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
    ExportItems(Selected<T> records) : count_(records->size()), records_(std::move(records)) {}

    ExportType Type() const { return ExportType(records_.index()); }

    size_t Count() const { return count_; }

    /// None unless they are of that kind.
    template <typename T>
    Selected<T> As() const {
        const auto* records = std::get_if<Selected<T>>(&records_);
        return records ? *records : nullptr;
    }

private:
    size_t count_ = 0;
    /// In the order of ExportType's numbers.
    std::variant<std::monostate, Selected<Asset>, Selected<Release>, Selected<Batch>, Selected<Term>, Selected<Board>,
                 Selected<Statement>, Selected<Sale>>
        records_;
};

} // namespace Velmora
