#pragma once

#include "settings/Export.h"

#include <memory>
#include <optional>
#include <variant>
#include <vector>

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
    template <typename T>
    using Records = std::vector<std::shared_ptr<T>>;

    ExportItems() = default;

    template <typename T>
    ExportItems(Records<T> records) : count_(records.size()), records_(std::move(records)) {}

    ExportType Type() const { return ExportType(records_.index()); }

    size_t Count() const { return count_; }

    /// None unless they are of that kind.
    template <typename T>
    std::optional<Records<T>> As() const {
        return std::visit(
            []<typename Held>(const Held& held) -> std::optional<Records<T>> {
                if constexpr (std::is_same_v<Held, Records<T>>)
                    return held;
                else
                    return {};
            },
            records_);
    }

private:
    size_t count_ = 0;
    /// In the order of ExportType's numbers.
    std::variant<std::monostate, Records<Asset>, Records<Release>, Records<Batch>, Records<Term>, Records<Board>,
                 Records<Statement>, Records<Sale>>
        records_;
};

} // namespace Velmora
