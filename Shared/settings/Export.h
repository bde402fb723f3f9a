#pragma once

#include "runtime/Enum.h"

namespace Velmora {

/// What stands between the values of an exported line. The names are what files of that kind end in.
enum class ExportFormat { Comma = 0, Tab = 1 };

template <>
inline constexpr auto EnumMembers<ExportFormat> =
    EnumTable<ExportFormat>({{ExportFormat::Comma, u"csv"}, {ExportFormat::Tab, u"tsv"}});

/// The kinds of records that have export files.
enum class ExportType {
    None = 0,
    Assets = 1,
    Releases = 2,
    Batches = 3,
    Terms = 4,
    Boards = 5,
    Statements = 6,
    Sales = 7,
    Activities = 10,
};

/// The user's choices for exported text.
struct Export {
    ExportFormat FileFormat = ExportFormat::Tab;
    /// A bit for each group of fields, and from bit 39 on for each kind of record.
    qint64 WantedGroups = 0xFFFFFFFFFF;

    bool IsGroupWanted(qint64 mask) const { return (WantedGroups & mask) != 0; }

    void SetGroupWanted(qint64 mask, bool wanted) {
        WantedGroups = wanted ? WantedGroups | mask : WantedGroups & ~mask;
    }

    bool operator==(const Export&) const = default;
};

} // namespace Velmora
