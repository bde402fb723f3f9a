#pragma once

#include "runtime/Enum.h"

namespace Velmora {

/// What stands between the values of an exported line. The names are what files of that kind end in.
enum class ExportFormat { Comma = 0, Tab = 1 };

template <>
inline constexpr auto EnumMembers<ExportFormat> =
    EnumTable<ExportFormat>({{ExportFormat::Comma, u"csv"}, {ExportFormat::Tab, u"tsv"}});

/// The user's choices for exported text.
struct Export {
    ExportFormat FileFormat = ExportFormat::Tab;
    /// A bit for each group of fields.
    qint64 WantedGroups = 0xFFFFFFFFFF;

    bool operator==(const Export&) const = default;
};

} // namespace Velmora
