#pragma once

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/ColumnID.h"

#include <QString>

#include <optional>
#include <vector>

namespace Velmora {

/// The modifier keys of a menu entry's shortcut. Command and Option are keys of the Mac. On Linux, Command means Ctrl,
/// like Control, and Option means Alt.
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
    /// A value of the list's own enum, such as AssetGridCommand.
    int Command = 0;
    Phrase TextID = Phrase::NoText;
    /// True if Text() adds an ellipsis to the phrase.
    bool Ellipsis = false;
    /// A letter, "\r" for the Return key, or "\b" for the Delete key. Empty if the entry has no shortcut.
    QString Hotkey = {};
    GridHotkeyModifier Modifier = GridHotkeyModifier::None;

    template <typename E>
        requires std::is_enum_v<E>
    GridCommand(E command, Phrase textID, bool ellipsis = false, QString hotkey = {},
                GridHotkeyModifier modifier = GridHotkeyModifier::None)
        : Command(int(command)), TextID(textID), Ellipsis(ellipsis), Hotkey(std::move(hotkey)), Modifier(modifier) {}

    QString Text() const { return Env::rsc(TextID) + (Ellipsis ? Literals::Ellipsis.toString() : QString()); }
};

/// Describes the menu entry of a command for the selected records.
struct CommandState {
    /// True if the command can run on these records.
    bool IsAllowed = false;
    /// The text of the menu entry. If it's empty, the menu shows GridCommand::Text instead.
    QString Title = {};
};

/// The entries of a context menu. std::nullopt is a separator.
using GridMenu = std::vector<std::optional<GridCommand>>;

/// The menu of columns that the user can add to a list. std::nullopt is a separator.
using ColumnMenu = std::vector<std::optional<ColumnID>>;

} // namespace Velmora
