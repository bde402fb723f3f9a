#pragma once

#include "base/Clock.h"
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
    void ShowAction(const QString& text);
    /// Shows a text in the status line. If the line has just changed, the text has to wait for a moment, and only the
    /// latest text appears. Call UpdateStatusLine to show it at once.
    void ShowStatus(const QString& text);
    void UpdateStatusLine();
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
    /// The latest text for the status line, and the one that the line shows.
    QString status_;
    QString shownStatus_;
    /// Runs for a moment after each change of the status line. A first sync changes its status hundreds of times, and
    /// screen readers drop messages, such as the one at the end of the sync, if they get too many changes.
    Timer statusPause_{[this] { UpdateStatusLine(); }};
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
