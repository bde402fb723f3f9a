#pragma once

#include "catalogue/FileChange.h"
#include "runtime/Throttles.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <map>
#include <stop_token>

namespace Velmora {

/// Starts and cancels the upload, and shows its progress. The upload continues if the user leaves the pane.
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

    /// Checks the upload queue after a moment, and shows warnings that the user should read before the upload. If many
    /// assets change, each change is reported separately. The delay combines them into one check.
    void UpdateQueueWarningsSoon() { checkQueueDelay_.Start(); }

protected:
    void OnLoad() override;

    void OnUnload() override;

private:
    void ShowAction(const QString& text);
    /// Shows the latest message of the upload. While no upload is running, warnings about the queue replace it.
    void ShowProgressOrWarnings();
    /// Returns the warnings about the queue. Each one ends with the names of what it is about: all of them, or only the
    /// first ones.
    QStringList Warnings(bool withAllNames) const;
    QStringList WarningsAboutFiles(const std::function<QString(QStringList)>& joinNames) const;
    void UpdateQueueWarnings();
    Task<> FindQueueWarningsAsync(std::stop_token stop);
    /// Updates the warnings about the files on one drive, and enables the command Replace File for their assets. While
    /// a warning asks for a drive or a memory card, checks the files again every few seconds, so that the warning
    /// disappears soon after the user has connected it.
    Task<> WatchFilesOnDriveAsync(QByteArray drive, std::vector<std::shared_ptr<const AssetFields>> assets,
                                  std::stop_token stop);
    void UpdateShutdownBox();
    void SetUploadButtonState();
    void OnUploadButtonClicked();

    Controls controls_;
    QString action_;
    bool saysNothingQueued_ = false;
    bool saysUploadEnded_ = false;
    /// Keywords in the queue that won't be sent, because the user hasn't chosen their meaning. Empty during an upload.
    QSet<QString> waitingKeywords_;
    /// The changed and missing files of queued assets that the user has to know about (MustUserKnow), by drive. Empty
    /// during an upload. A click on "Start Upload" accepts that the agency gets these files as they were when the user
    /// added them.
    std::map<QByteArray, std::vector<ChangedFile>> changedFiles_;
    SmartDelay checkQueueDelay_{0, [this] { UpdateQueueWarnings(); }};
    std::stop_source checkQueueStop_;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
