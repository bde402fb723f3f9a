#pragma once

#include "base/Task.h"
#include "export/ExportItems.h"

namespace Velmora {

enum class Phrase;

/// A kind of record as the user exports it: each gets a file of its own.
struct ExportKind {
    /// Fields that are chosen together.
    struct Group {
        /// Of Export::WantedGroups.
        int Bit;
        Phrase Title;
    };

    ExportType Type;
    Phrase Title;
    /// What stands for it in the names of files, in every language.
    QString UntranslatedName;
    /// Of Export::WantedGroups: whether the last export from the menu had it.
    int Bit;
    std::vector<Group> Groups;
    /// Writes the items if they are of its kind, and else all that there are. If it returns false, the user has
    /// been told what went wrong.
    Task<bool> (*Write)(QString path, ExportItems items);

    /// In the order in which they are offered.
    static const std::vector<ExportKind>& All();
};

} // namespace Velmora
