#pragma once

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/ColumnID.h"

#include <QString>

#include <optional>
#include <vector>

namespace Velmora {

/// The modifier keys of a menu entry's shortcut.
enum class GridHotkeyModifier {
    None = 0,
    Control = 1,
    Command = 2,
    ControlShift = 3,
    CommandShift = 4,
    CommandOption = 5,
};

/// An entry of a list's context menu.
struct GridCommand {
    /// A member of the list's own enumeration of commands.
    int Command = 0;
    Phrase TextID = Phrase::NoText;
    /// Whether the command asks for more before it acts.
    bool Ellipsis = false;
    /// A letter, "\r" for Return or "\b" for Delete. Empty for none.
    QString Hotkey = {};
    GridHotkeyModifier Modifier = GridHotkeyModifier::None;

    template <typename E>
        requires std::is_enum_v<E>
    GridCommand(E command, Phrase textID, bool ellipsis = false, QString hotkey = {},
                GridHotkeyModifier modifier = GridHotkeyModifier::None)
        : Command(int(command)), TextID(textID), Ellipsis(ellipsis), Hotkey(std::move(hotkey)), Modifier(modifier) {}

    QString Text() const { return Env::rsc(TextID) + (Ellipsis ? Literals::Ellipsis.toString() : QString()); }
};

/// Whether a command can run on the selected records, and a title that suits them better than the entry's own.
struct CommandState {
    bool IsAllowed = false;
    QString Title = {};
};

/// A context menu from the top; an empty entry is a separator.
using GridMenu = std::vector<std::optional<GridCommand>>;

/// The columns that a list offers; an empty one is a separator.
using ColumnMenu = std::vector<std::optional<ColumnID>>;

} // namespace Velmora
