#pragma once

#include "shell/NSVLViewController.h"

#include <memory>

namespace Ui {
class SyncPane;
}

namespace Velmora {

class PreviewPane;

/// Where the user brings the catalogue level with the agency: the sync's controls, a page of what it brought, and its
/// steps in this run.
class SyncPaneController final : public NSVLViewController {
public:
    SyncPaneController();
    ~SyncPaneController() override;

    /// The search field doesn't narrow anything here.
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
    /// While the pane is loaded.
    std::unique_ptr<ViewModels> viewModels_;
};

} // namespace Velmora
