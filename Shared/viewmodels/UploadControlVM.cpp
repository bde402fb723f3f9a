#include "viewmodels/UploadControlVM.h"

#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "upload/Macro_UploadAssets.h"

namespace Velmora {

namespace {

Task<> UploadAndReportAsync() {
    try {
        co_await Macros::UploadAssets().UploadAsync();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::UploadFailed, std::current_exception());
    }
}

} // namespace

void UploadControlVM::OnLoad() {
    auto& upload = Macros::UploadAssets();
    // The window's own strip gives way to this pane, also in the midst of an upload.
    controls_.progress.SetVisible(upload.Running());
    controls_.progress.SetValue(upload.Progress());
    ShowAction(upload.Running() ? Env::rsc(Phrase::Uploading).append(Literals::Ellipsis) : QString());
    ShowShutdown();
    Localize();
    listeners_.push_back(controls_.uploadButton.Clicked.connect([this] { UploadButtonClicked(); }));
    listeners_.push_back(controls_.shutdownAfterUpload.Changed.connect(
        [this] { Dbs::Admin().SetShutdownAfterUpload(controls_.shutdownAfterUpload.Checked()); }));
    listeners_.push_back(Dbs::Admin().ShutdownAfterUploadChanged.connect([this] { ShowShutdown(); }));
    listeners_.push_back(upload.StatusChanged.connect([this](bool running) {
        SetUploadButtonState();
        controls_.progress.SetVisible(running);
    }));
    listeners_.push_back(upload.Progressed.connect([this](int percentage) {
        controls_.progress.SetIndeterminate(false);
        controls_.progress.SetValue(percentage);
    }));
    listeners_.push_back(upload.ActionChanged.connect([this](const QString& text) { ShowAction(text); }));
    listeners_.push_back(Dbs::Assets().CollectionChanged.connect([this](const auto&) {
        if (saysNothingQueued_ && !Dbs::Assets().UploadQueue().empty())
            ShowAction({});
    }));
    listeners_.push_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
}

void UploadControlVM::Localize() {
    SetUploadButtonState();
    controls_.shutdownAfterUpload.SetText(Env::rsc(Phrase::ShutDownComputerAfterUpload));
}

void UploadControlVM::ShowAction(const QString& text) {
    saysNothingQueued_ = text == Env::rsc(Phrase::NothingQueued);
    controls_.progressText.SetText(text);
}

void UploadControlVM::ShowShutdown() {
    controls_.shutdownAfterUpload.SetSilentCheckedState(Dbs::Admin().ShutdownAfterUpload());
}

void UploadControlVM::SetUploadButtonState() {
    const bool running = Macros::UploadAssets().Running();
    controls_.uploadButton.SetText(Env::rsc(running ? Phrase::CancelUpload : Phrase::StartUpload));
    controls_.uploadButtonImage.SetName(running ? QStringLiteral("Close") : QStringLiteral("Upload"));
}

void UploadControlVM::UploadButtonClicked() {
    Dbs::Admin().CountUse(UIEvent::Upload);
    const bool cancels = Macros::UploadAssets().Running();
    const auto closed = alive_.get_token();
    if (!cancels)
        Env::Platform().ShowConfigFormIfNeeded();
    // The first sign-in may have put another pane in this one's place. That shows the upload too.
    if (!closed.stop_requested()) {
        ShowAction(Env::rsc(cancels ? Phrase::Canceling : Phrase::StartingUpload).append(Literals::Ellipsis));
        controls_.progress.SetIndeterminate(true);
    }
    if (cancels)
        Macros::UploadAssets().Cancel();
    else
        Forget(UploadAndReportAsync());
}

} // namespace Velmora
