#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <stop_token>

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

    ~UploadControlVM() override { alive_.request_stop(); }

    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void ShowAction(const QString& text);
    void ShowShutdown();
    void SetUploadButtonState();
    void UploadButtonClicked();

    Controls controls_;
    bool saysNothingQueued_ = false;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
