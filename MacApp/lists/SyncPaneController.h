#pragma once

#include "shell/NSVLViewController.h"

#include <memory>

namespace Ui {
class SyncPane;
}

namespace Velmora {

class PreviewPane;

/// The section in which the user starts and follows the sync with the agency. It has the sync's controls, a page with
/// its results, and the history of syncs and other downloads since the program was started.
class SyncPaneController final : public NSVLViewController {
public:
    SyncPaneController();
    ~SyncPaneController() override;

    /// In other sections, a search calls this function. Does nothing, because this section has no search field.
    void Refresh() override {}

    void Localize() override;

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

private:
    struct ViewModels;

    std::unique_ptr<Ui::SyncPane> ui_;
    PreviewPane* preview_ = nullptr;
    /// Null while the section isn't loaded.
    std::unique_ptr<ViewModels> viewModels_;
};

} // namespace Velmora
