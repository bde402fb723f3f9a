#pragma once

#include "editing/AssetsWindowVM.h"

#include <QMainWindow>
#include <QTimer>

namespace Ui {
class AssetsWindow;
}

namespace Velmora {

class AssetForm;

/// The separate window in which the user edits assets. There is only one, and closing it only hides it.
class AssetsWindowController {
public:
    AssetsWindowController();
    ~AssetsWindowController();
    Q_DISABLE_COPY_MOVE(AssetsWindowController)

    static AssetsWindowController& Instance();

    /// Stores the text that the user typed last, and destroys the window if there is one. Called at the end of the
    /// program.
    static void Close();

    QWidget& Window() { return window_; }

    void EditAssets(const std::vector<std::shared_ptr<Asset>>& assets, const std::weak_ptr<IDataGridVM<Asset>>& list);

private:
    struct Adapters;

    void Localize();
    /// Changes the window's name for screen readers, because Qt doesn't inform them when the window's title changes.
    /// The name contains the asset's title, which says more than the file names in the title bar. It also contains the
    /// message above the fields, because the keyboard focus never reaches it.
    void UpdateAccessibleName();
    /// Moves the keyboard focus into a pane: 0 general fields, 1 keywords, 2 releases. If the releases are hidden,
    /// shows them first.
    void ShowAndFocusPane(int pane);
    void SetReleasePaneVisible(bool visible);
    void UpdateReleasePane();
    /// True if the user has hidden the releases with the button, or has dragged their divider to the edge.
    bool IsReleasePaneHidden() const;
    void UpdateReleasesButtonTitle();

    /// This is a QMainWindow because screen readers consider a plain QWidget to be a part of another window.
    QMainWindow window_;
    std::unique_ptr<Ui::AssetsWindow> ui_;
    AssetForm* form_;
    std::unique_ptr<Adapters> adapters_;
    QTimer nameTimer_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
