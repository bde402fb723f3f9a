#pragma once

#include "shell/NSVLViewController.h"

#include <memory>

namespace Ui {
class UploadPane;
}

namespace Velmora {

/// Where the user decides what goes to the agency next, and watches it go: what can be queued, the queue, and the
/// uploads of this run.
class UploadPaneController final : public NSVLViewController {
public:
    UploadPaneController();
    ~UploadPaneController() override;

    void Refresh() override;
    void Localize() override;

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

private:
    struct ViewModels;

    std::unique_ptr<Ui::UploadPane> ui_;
    /// While the pane is loaded.
    std::unique_ptr<ViewModels> viewModels_;
};

} // namespace Velmora
