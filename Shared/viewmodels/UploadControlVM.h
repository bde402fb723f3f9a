#pragma once

#include "runtime/Throttles.h"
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

    void OnUnload() override;

private:
    void ShowAction(const QString& text);
    /// Shows the latest action. Between two uploads, a warning about keywords that wait for the user goes first.
    void ShowText();
    void CountAssetsWithWaitingKeywords();
    Task<> CountAssetsWithWaitingKeywordsAsync(std::stop_token stop);
    void ShowShutdown();
    void SetUploadButtonState();
    void UploadButtonClicked();

    Controls controls_;
    QString action_;
    bool saysNothingQueued_ = false;
    /// How many assets of the queue will be submitted without some of their keywords. 0 during an upload.
    int assetsWithWaitingKeywords_ = 0;
    /// A change of many assets is told one by one.
    SmartDelay countSoon_{0, [this] { CountAssetsWithWaitingKeywords(); }};
    std::stop_source counting_;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
