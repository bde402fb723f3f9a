#pragma once

#include <QObject>

namespace Velmora {

/// Handles certain keys in all windows, before the focused widget gets them:
///
/// - Undo, Redo and Quit work in every window, although only the main window has a menu bar with these commands. In a
///   modal dialog, Undo and Redo change only the text of its fields, and not the assets behind it.
/// - Close works in every window but the main one.
/// - Keys such as Ctrl+K, which are commands in other places, don't change the text in a field.
/// - In an open menu, a letter selects the next entry that begins with it. When the menu closes, the focus returns to
///   the widget that had it before.
class WindowShortcuts final : public QObject {
public:
    /// Set this property on a widget whose text fields edit assets. In these fields, Undo reverts the last edit of the
    /// assets, so that each asset gets its own text back. In other text fields, Undo first reverts what the user has
    /// typed there.
    static constexpr const char* EditsAssets = "editsAssets";

    WindowShortcuts();

    bool eventFilter(QObject* watched, QEvent* event) override;
};

} // namespace Velmora
