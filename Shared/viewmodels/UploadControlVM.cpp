#include "viewmodels/UploadControlVM.h"

#include "base/Turns.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_MatchKeywords.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "upload/AssetMetadata.h"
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
        CountAssetsWithWaitingKeywords();
    }));
    listeners_.push_back(upload.Progressed.connect([this](int percentage) {
        controls_.progress.SetIndeterminate(false);
        controls_.progress.SetValue(percentage);
    }));
    listeners_.push_back(upload.ActionChanged.connect([this](const QString& text) { ShowAction(text); }));
    listeners_.push_back(Dbs::Assets().CollectionChanged.connect([this](const auto&) {
        if (saysNothingQueued_ && !Dbs::Assets().UploadQueue().empty())
            ShowAction({});
        countSoon_.Start();
    }));
    // A keyword that turns out to have several meanings changes no asset.
    listeners_.push_back(
        Macros::LookupKeywords().KeywordStatusChanged.connect([this](const auto&) { countSoon_.Start(); }));
    listeners_.push_back(Macros::MatchKeywords().StatusChanged.connect([this](bool) { countSoon_.Start(); }));
    listeners_.push_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
    CountAssetsWithWaitingKeywords();
}

void UploadControlVM::OnUnload() {
    listeners_.clear();
    countSoon_.Cancel();
    counting_.request_stop();
}

void UploadControlVM::Localize() {
    SetUploadButtonState();
    controls_.shutdownAfterUpload.SetText(Env::rsc(Phrase::ShutDownComputerAfterUpload));
    ShowText();
}

void UploadControlVM::ShowAction(const QString& text) {
    saysNothingQueued_ = text == Env::rsc(Phrase::NothingQueued);
    action_ = text;
    ShowText();
}

void UploadControlVM::ShowText() {
    const int count = assetsWithWaitingKeywords_;
    const Phrase phrase =
        Util::PlurifyRscIndex(count, Phrase::OneAssetWithWaitingKeywords, Phrase::ManyAssetsWithWaitingKeywords);
    const QString warning = count > 0 ? Env::rsc(phrase, count) : QString();
    controls_.progressText.SetText(warning.isEmpty() ? action_ : warning);
    // Screen readers read this when the button gets the focus. They don't read the text beside it.
    controls_.uploadButton.SetToolTip(warning);
}

void UploadControlVM::CountAssetsWithWaitingKeywords() {
    std::exchange(counting_, {}).request_stop();
    if (!Macros::UploadAssets().Running())
        return Forget(CountAssetsWithWaitingKeywordsAsync(counting_.get_token()));
    assetsWithWaitingKeywords_ = 0;
    ShowText();
}

Task<> UploadControlVM::CountAssetsWithWaitingKeywordsAsync(std::stop_token stop) {
    int count = 0;
    Turns turns;
    for (const auto& asset : Dbs::Assets().UploadQueue()) {
        if (turns.IsOver())
            co_await turns.Next();
        if (stop.stop_requested())
            co_return;
        if (!AssetMetadata::KeywordsAwaitingChoice(*asset).isEmpty())
            ++count;
    }
    assetsWithWaitingKeywords_ = count;
    ShowText();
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
