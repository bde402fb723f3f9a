#pragma once

#include "runtime/Enum.h"

namespace Velmora {

/// The character between the values of an exported line. The names in the table below are the file extensions.
enum class ExportFormat { Comma = 0, Tab = 1 };

template <>
inline constexpr auto EnumMembers<ExportFormat> =
    EnumTable<ExportFormat>({{ExportFormat::Comma, u"csv"}, {ExportFormat::Tab, u"tsv"}});

/// The kinds of records that can be exported to files.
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

/// The user's settings for exports.
struct Export {
    ExportFormat FileFormat = ExportFormat::Tab;
    /// Says what the user wants to export. Each bit stands for a kind of record, such as assets, or for a group of
    /// their fields, such as statistics. ExportKinds.cpp lists the bits. The default exports only assets, with all
    /// their fields.
    qint64 WantedGroups = 0xFFFFFFFFFF;

    bool IsGroupWanted(qint64 mask) const { return (WantedGroups & mask) != 0; }

    void SetGroupWanted(qint64 mask, bool wanted) {
        WantedGroups = wanted ? WantedGroups | mask : WantedGroups & ~mask;
    }

    bool operator==(const Export&) const = default;
};

} // namespace Velmora
