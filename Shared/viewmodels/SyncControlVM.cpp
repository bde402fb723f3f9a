#include "viewmodels/SyncControlVM.h"

#include "catalogue/Refs.h"
#include "operations/Macros.h"
#include "previews/SyncPreviewVM.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/Macro_Sync.h"
#include "sync/MetadataPush.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr int StatusPauseMs = 500;

/// Importing the portfolio takes long, so the user must choose it again for each sync.
void ClearPortfolioOption() {
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncPortfolio, false); });
}

} // namespace

void SyncControlVM::OnLoad() {
    auto& sync = Macros::Sync();
    ClearPortfolioOption();
    ShowAction({});
    controls_.progress.SetVisible(sync.Running());
    controls_.progress.SetIndeterminate(sync.Running());
    Localize();
    preview_.Load();

    listeners_.push_back(controls_.syncButton.Clicked.connect([this] { OnSyncClicked(); }));
    for (auto* box : {&controls_.syncToKRT, &controls_.syncPortfolio, &controls_.syncBriefs, &controls_.autoSync})
        listeners_.push_back(box->Changed.connect([this] { OnSyncOptionsChanged(); }));
    listeners_.push_back(sync.StatusChanged.connect([this](bool running) { OnSyncStatusChanged(running); }));
    listeners_.push_back(sync.Progressed.connect([this](int percentage) {
        controls_.progress.SetIndeterminate(false);
        controls_.progress.SetValue(percentage);
    }));
    listeners_.push_back(sync.ActionChanged.connect([this](const QString& text) { ShowAction(text); }));
    listeners_.push_back(Macros::DownloadAssetThumbs().ActionChanged.connect([this](const QString& text) {
        // The download of pictures may continue after the sync. Its messages must not hide the error of a failed sync.
        // When the download has finished, show the latest message of the sync again.
        if (!hasFailed_)
            ShowStatus(text.isEmpty() ? syncAction_ : text);
    }));
    // This event is also raised after a reset of the preferences, which resets the options of the sync, too.
    // SetSyncButtonState updates their check boxes.
    listeners_.push_back(Dbs::Admin().CredentialsChanged.connect([this] { SetSyncButtonState(); }));
    listeners_.push_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
}

void SyncControlVM::OnUnload() {
    preview_.Unload();
    listeners_.clear();
    statusPause_.Stop();
}

void SyncControlVM::OnActivate() {
    preview_.OnActivate();
    Forget(UpdateUnsentAssetCountAsync());
}

void SyncControlVM::OnDeactivate() {
    preview_.OnDeactivate();
}

void SyncControlVM::Localize() {
    SetSyncButtonState();
    controls_.statusBox.SetText(Env::rsc(Phrase::SyncWithPortal));
    controls_.syncToKRT.SetText(Env::rsc(Phrase::SendChangesToPortal) % Literals::OpeningBracket
                                % Env::rsc(Phrase::AssetsWithCount, unsentAssetCount_) % Literals::ClosingBracket);
    controls_.syncPortfolio.SetText(Env::rsc(Phrase::PortfolioImportSummary));
    controls_.syncBriefs.SetText(Env::rsc(Phrase::GetBriefs));
    controls_.autoSync.SetText(Env::rsc(Phrase::SyncAfterEverySignIn));
}

void SyncControlVM::ShowAction(const QString& text) {
    syncAction_ = text;
    hasFailed_ = false;
    ShowStatus(text);
}

void SyncControlVM::ShowStatus(const QString& text) {
    status_ = text;
    if (!statusPause_.IsActive())
        UpdateStatusLine();
}

void SyncControlVM::UpdateStatusLine() {
    controls_.progressText.SetColor((hasFailed_ ? ColorName::Error : ColorName::Plain).toString());
    if (std::exchange(shownStatus_, status_) == status_)
        return;
    controls_.progressText.SetText(status_);
    statusPause_.Start(StatusPauseMs);
}

void SyncControlVM::SetSyncButtonState() {
    const bool running = Macros::Sync().Running();
    const AdminFlags flags = Dbs::Admin().Data().Flags;
    controls_.syncButton.SetText(Env::rsc(running ? Phrase::CancelSync : Phrase::StartSync));
    controls_.syncButtonImage.SetName(running ? QStringLiteral("Close") : QStringLiteral("Sync"));
    controls_.syncToKRT.SetSilentCheckedState(flags.Is(AdminFlag::SyncToKRT));
    controls_.syncPortfolio.SetSilentCheckedState(flags.Is(AdminFlag::SyncPortfolio));
    controls_.syncBriefs.SetSilentCheckedState(flags.Is(AdminFlag::SyncBriefs));
    controls_.autoSync.SetSilentCheckedState(flags.Is(AdminFlag::AutoSync));
}

Task<> SyncControlVM::UpdateUnsentAssetCountAsync() {
    const auto closed = alive_.get_token();
    const QList<QUuid> unsent = co_await FindAssetsToPushAsync();
    if (closed.stop_requested())
        co_return;
    unsentAssetCount_ = unsent.size();
    Localize();
}

void SyncControlVM::OnSyncClicked() {
    Dbs::Admin().CountUse(UIEvent::Sync);
    const bool cancels = Macros::Sync().Running();
    const auto closed = alive_.get_token();
    if (!cancels) {
        Env::Platform().ShowConfigFormIfNeeded();
        // If the user has just signed in, a sync may have started automatically.
        if (Macros::Sync().Running() || !Macro::TestAndReportExecIsAllowed())
            return;
    }
    // After the first sign-in of a user, the main window may have replaced this pane by a new one. The new pane shows
    // the sync, too.
    if (!closed.stop_requested()) {
        ShowAction(Env::rsc(cancels ? Phrase::Canceling : Phrase::StartingSync) % Literals::Ellipsis);
        UpdateStatusLine();
        controls_.progress.SetIndeterminate(true);
    }
    if (cancels)
        Macros::Sync().Cancel();
    else
        Forget(SyncAsync(this, closed));
}

Task<> SyncControlVM::SyncAsync(SyncControlVM* pane, std::stop_token closed) {
    try {
        co_await Macros::Sync().StartAsync();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::SyncFailed, std::current_exception());
    }
    ClearPortfolioOption();
    if (!closed.stop_requested())
        pane->SetSyncButtonState();
}

void SyncControlVM::OnSyncOptionsChanged() {
    Dbs::Admin().Change([this](AdminFields& f) {
        f.Flags.Set(AdminFlag::SyncToKRT, controls_.syncToKRT.Checked());
        f.Flags.Set(AdminFlag::SyncPortfolio, controls_.syncPortfolio.Checked());
        f.Flags.Set(AdminFlag::SyncBriefs, controls_.syncBriefs.Checked());
        f.Flags.Set(AdminFlag::AutoSync, controls_.autoSync.Checked());
    });
}

void SyncControlVM::OnSyncStatusChanged(bool running) {
    SetSyncButtonState();
    Forget(UpdateUnsentAssetCountAsync());
    // Update the preview immediately. By itself, it waits for a pause between changes. During the download of pictures,
    // there may be no pause for an hour.
    preview_.Refresh();
    controls_.progress.SetVisible(running);
    if (running)
        return controls_.progress.SetIndeterminate(true);
    // Show the result at once.
    hasFailed_ = !Macros::Sync().FirstFailure().isEmpty();
    status_ = syncAction_;
    UpdateStatusLine();
}

} // namespace Velmora
