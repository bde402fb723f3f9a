#pragma once

#include "shell/NSVLViewController.h"

#include <memory>

namespace Ui {
class UploadPane;
}

namespace Velmora {

/// The section in which the user chooses what to upload next, and follows the uploads. It lists the assets that can be
/// queued, the upload queue, and the uploads since the program was started.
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
    /// Null while the section isn't loaded.
    std::unique_ptr<ViewModels> viewModels_;
};

} // namespace Velmora
