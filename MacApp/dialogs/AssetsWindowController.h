#pragma once

#include "editing/AssetsWindowVM.h"

#include <QMainWindow>
#include <QTimer>

namespace Ui {
class AssetsWindow;
}

namespace Velmora {

class AssetForm;

/// The window that edits assets beside the main window. There is one, made when it is first needed; closing it only
/// hides it.
class AssetsWindowController {
public:
    AssetsWindowController();
    ~AssetsWindowController();
    Q_DISABLE_COPY_MOVE(AssetsWindowController)

    static AssetsWindowController& Instance();

    /// Stores what was typed last and drops the window, if there is one. For the end of the program.
    static void Close();

    QWidget& Window() { return window_; }

    void EditAssets(const std::vector<std::shared_ptr<Asset>>& assets, const std::weak_ptr<IDataGridVM<Asset>>& list);

private:
    struct Adapters;

    void Localize();
    /// Screen readers say the new name of a window, but Qt doesn't tell them when its title changes. The title of the
    /// asset says more than the file names in the title bar. The focus never reaches the text that tells why an asset
    /// can't be edited, so the name says that too.
    void UpdateAccessibleName();
    void UpdateReleasePane();
    /// Hidden by the button, or pushed shut.
    bool IsReleasePaneHidden() const;
    void UpdateReleasesButtonTitle();

    /// Screen readers take a plain QWidget for a part of a window.
    QMainWindow window_;
    std::unique_ptr<Ui::AssetsWindow> ui_;
    AssetForm* form_;
    std::unique_ptr<Adapters> adapters_;
    QTimer nameTimer_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
