#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

class SyncPreviewVM;

/// Starts and cancels the sync, shows its progress, and lets the user choose what it includes. The sync continues if
/// the user leaves the pane.
class SyncControlVM final : public VM {
public:
    struct Controls {
        ILabelVM& statusBox;
        IButtonVM& syncButton;
        IImageVM& syncButtonImage;
        IProgressBarVM& progress;
        ILabelVM& progressText;
        ICheckBoxVM& syncToKRT;
        ICheckBoxVM& syncPortfolio;
        ICheckBoxVM& syncBriefs;
        ICheckBoxVM& autoSync;
    };

    SyncControlVM(const Controls& controls, SyncPreviewVM& preview) : controls_(controls), preview_(preview) {}

    ~SyncControlVM() override { alive_.request_stop(); }

    void OnActivate();
    void OnDeactivate();
    void Localize();

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void ShowAction(const QString& text, bool hasFailed = false);
    void SetSyncButtonState();
    void OnSyncClicked();
    void OnSyncOptionsChanged();
    void OnSyncStatusChanged(bool running);
    Task<> UpdateUnsentAssetCountAsync();
    /// Runs the sync. The pane may be destroyed before the sync ends, and `closed` tells whether this has happened.
    static Task<> SyncAsync(SyncControlVM* pane, std::stop_token closed);

    Controls controls_;
    SyncPreviewVM& preview_;
    /// How many assets have edits that the next sync will send. Updated when the pane is shown, and when a sync begins
    /// or ends.
    qsizetype unsentAssetCount_ = 0;
    /// The latest message of the sync. Messages about the download of pictures don't replace it.
    QString syncAction_;
    /// True if the latest sync has ended with an error.
    bool hasFailed_ = false;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
