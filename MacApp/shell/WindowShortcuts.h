#pragma once

#include <QObject>

namespace Velmora {

/// While it lives, Undo, Redo and Quit work by their keys in every window, and Close in all but the main one. The menu
/// bar's own keys reach only the main window. Nothing behind a dialog is undone. And no text is lost to a key that
/// means something else elsewhere. When a menu closes, the focus returns to where it was. In an open menu, a letter
/// selects the next entry that begins with it.
class WindowShortcuts final : public QObject {
public:
    /// Set this property on a widget whose text fields store what is typed as edits of assets. There Undo takes back
    /// the edit, which gives each asset its own text again. Other text fields take back their typing first.
    static constexpr const char* EditsAssets = "editsAssets";

    WindowShortcuts();

    bool eventFilter(QObject* watched, QEvent* event) override;
};

} // namespace Velmora
