#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Starts the upload, shows how it goes and cancels it. The upload goes on when the user leaves the pane.
class UploadControlVM final : public VM {
public:
    struct Controls {
        IButtonVM& uploadButton;
        IImageVM& uploadButtonImage;
        IProgressBarVM& progress;
        ILabelVM& progressText;
        ICheckBoxVM& shutdownAfterUpload;
    };

    explicit UploadControlVM(const Controls& controls) : controls_(controls) {}

    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void SetUploadButtonState();
    void UploadButtonClicked();

    Controls controls_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
