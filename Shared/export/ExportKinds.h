#pragma once

#include "base/Task.h"
#include "export/ExportItems.h"

namespace Velmora {

enum class Phrase;

/// A kind of record that the user can export. Each kind gets its own file.
struct ExportKind {
    /// A group of fields. The user chooses which groups a file contains.
    struct Group {
        /// The number of the group's bit in Export::WantedGroups.
        int Bit;
        Phrase Title;
    };

    ExportType Type;
    Phrase Title;
    /// The kind's name in file names. It is the same in every language.
    QString UntranslatedName;
    /// The number of a bit in Export::WantedGroups. The bit is set if the last export from the main menu included this
    /// kind.
    int Bit;
    std::vector<Group> Groups;
    /// Writes the items if they are of this kind, and otherwise all records of this kind. If the export fails, this
    /// function tells the user why and returns false.
    Task<bool> (*Write)(QString path, ExportItems items);

    /// Returns all kinds in the order in which the export dialog shows them.
    static const std::vector<ExportKind>& All();
};

} // namespace Velmora
