#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

class SyncPreviewVM;

/// Starts the sync, says what it is to include, shows how it goes and cancels it. It goes on when the user leaves the
/// pane.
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
    void OnCheckboxChanged();
    void OnSyncStatusChanged(bool running);
    Task<> UpdateSyncToKRTTextAsync();
    /// The sync outlives the pane.
    static Task<> SyncAsync(SyncControlVM* pane, std::stop_token closed);

    Controls controls_;
    SyncPreviewVM& preview_;
    /// The assets whose edits the next sync would send, when they were last counted.
    qsizetype unsentAssetCount_ = 0;
    /// What the sync itself said last, and whether that was the end of a run that went wrong.
    QString syncAction_;
    bool hasFailed_ = false;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
