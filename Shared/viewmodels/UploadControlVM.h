#pragma once

#include "runtime/Throttles.h"
#include "upload/ChangedFiles.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <map>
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

    ~UploadControlVM() override {
        alive_.request_stop();
        checkQueueStop_.request_stop();
    }

    void Localize();

    /// Looks soon for what the user should know before the upload starts. A change of many assets is told one by one.
    void CheckQueueSoon() { checkQueueDelay_.Start(); }

protected:
    void OnLoad() override;

    void OnUnload() override;

private:
    void ShowAction(const QString& text);
    /// Shows the latest action. Between two uploads, a warning about the queue goes first.
    void ShowText();
    QStringList Warnings() const;
    void CheckQueue();
    Task<> CheckQueueAsync(std::stop_token stop);
    Task<> FindChangedFilesOnAsync(QByteArray drive, std::vector<std::shared_ptr<const AssetFields>> assets,
                                   std::stop_token stop);
    void UpdateShutdownBox();
    void SetUploadButtonState();
    void OnUploadButtonClicked();

    Controls controls_;
    QString action_;
    bool saysNothingQueued_ = false;
    /// The keywords that will be left out when the queue is submitted. None during an upload.
    QSet<QString> waitingKeywords_;
    /// The files of the queue that were changed after they had been added, by their drive. None during an upload.
    std::map<QByteArray, std::vector<ChangedFile>> changedFiles_;
    SmartDelay checkQueueDelay_{0, [this] { CheckQueue(); }};
    std::stop_source checkQueueStop_;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
