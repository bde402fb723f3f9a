#include "viewmodels/UploadControlVM.h"

#include "base/PathCheck.h"
#include "base/TimeSlice.h"
#include "catalogue/AssetTexts.h"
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
#include "upload/AssetMetadataWriter.h"
#include "upload/Macro_UploadAssets.h"

#include <QFileInfo>

namespace Velmora {

namespace {

Task<> UploadAndReportAsync(std::vector<ChangedFile> acceptedChanges) {
    try {
        co_await Macros::UploadAssets().UploadAsync(std::move(acceptedChanges));
    } catch (...) {
        VL::ReportAppEvent(AppEvent::UploadFailed, std::current_exception());
    }
}

/// Enables the command "Replace File" for an uploaded asset that waits for its submission. For that, gives it the
/// status Queued again, which it had before the upload.
void AllowReplacingUploadedFile(const ChangedFile& file) {
    const auto asset = Dbs::Assets()[file.AssetID];
    if (!IsOneOf(asset->Status(), {AssetStatus::QueuedReleases, AssetStatus::QueuedSubmit})
        || asset->GetUploadHoldReason() != Phrase::NoText)
        return;
    asset->AllowReplacingFileBeforeSubmission();
    asset->SetStatusAndNotify(AssetStatus::Queued);
}

} // namespace

void UploadControlVM::OnLoad() {
    auto& upload = Macros::UploadAssets();
    // While this pane is visible, the main window hides its own progress bar. So if an upload is already running, show
    // its progress here.
    controls_.progress.SetVisible(upload.Running());
    controls_.progress.SetValue(upload.Progress());
    ShowAction(upload.Running() ? Env::rsc(Phrase::Uploading).append(Literals::Ellipsis) : QString());
    UpdateShutdownBox();
    Localize();
    listeners_.push_back(controls_.uploadButton.Clicked.connect([this] { OnUploadButtonClicked(); }));
    listeners_.push_back(controls_.shutdownAfterUpload.Changed.connect(
        [this] { Dbs::Admin().SetShutdownAfterUpload(controls_.shutdownAfterUpload.Checked()); }));
    listeners_.push_back(Dbs::Admin().ShutdownAfterUploadChanged.connect([this] { UpdateShutdownBox(); }));
    listeners_.push_back(upload.StatusChanged.connect([this](bool running) {
        SetUploadButtonState();
        controls_.progress.SetVisible(running);
        UpdateQueueWarnings();
    }));
    listeners_.push_back(upload.Progressed.connect([this](int percentage) {
        controls_.progress.SetIndeterminate(false);
        controls_.progress.SetValue(percentage);
    }));
    listeners_.push_back(upload.ActionChanged.connect([this](const QString& text) { ShowAction(text); }));
    listeners_.push_back(Dbs::Assets().CollectionChanged.connect([this](const auto&) {
        if (saysNothingQueued_ && !Dbs::Assets().UploadQueue().empty())
            ShowAction({});
        UpdateQueueWarningsSoon();
    }));
    // If a lookup finds several meanings of a keyword, no asset changes, but the user needs a warning. So listen to
    // this event, too.
    listeners_.push_back(
        Macros::LookupKeywords().KeywordStatusChanged.connect([this](const auto&) { UpdateQueueWarningsSoon(); }));
    listeners_.push_back(Macros::MatchKeywords().StatusChanged.connect([this](bool) { UpdateQueueWarningsSoon(); }));
    listeners_.push_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
    UpdateQueueWarnings();
}

void UploadControlVM::OnUnload() {
    listeners_.clear();
    checkQueueDelay_.Cancel();
    checkQueueStop_.request_stop();
}

void UploadControlVM::Localize() {
    SetUploadButtonState();
    controls_.shutdownAfterUpload.SetText(Env::rsc(Phrase::ShutDownComputerAfterUpload));
    ShowProgressOrWarnings();
}

void UploadControlVM::ShowAction(const QString& text) {
    saysNothingQueued_ = text == Env::rsc(Phrase::NothingQueued);
    saysUploadEnded_ = text.startsWith(Env::rsc(Phrase::UploadEnded));
    action_ = text;
    ShowProgressOrWarnings();
}

void UploadControlVM::ShowProgressOrWarnings() {
    const QStringList warnings = Warnings(false);
    controls_.progressText.SetText(warnings.isEmpty() ? action_ : warnings.join('\n'));
    controls_.progressText.SetColor((warnings.isEmpty() ? ColorName::Plain : ColorName::Warning).toString());
    // Repeat the warnings in the tooltip of the button. Screen readers read it when the button gets the focus, but they
    // don't read the text beside the button. The tooltip has all names, because a click accepts that the old versions
    // of all these files are sent.
    controls_.uploadButton.SetToolTip(Warnings(true).join('\n'));
}

QStringList UploadControlVM::Warnings(bool withAllNames) const {
    const auto joinNames = [&](QStringList names) {
        if (!withAllNames)
            return Util::JoinNamesUpToLimit(std::move(names));
        names.sort();
        return names.join(QStringLiteral(", "));
    };
    // The names are at the end of each warning. If they don't fit, the label cuts them off, and its tooltip shows them.
    // Show the warnings about files first, because a file can't be replaced after its submission.
    QStringList warnings = WarningsAboutFiles(joinNames);
    if (const qsizetype count = waitingKeywords_.size(); count > 0)
        warnings << Env::rsc(
            Util::PlurifyRscIndex(int(count), Phrase::OneKeywordAwaitsChoice, Phrase::ManyKeywordsAwaitChoice),
            joinNames(waitingKeywords_.values()));
    return warnings;
}

QStringList UploadControlVM::WarningsAboutFiles(const std::function<QString(QStringList)>& joinNames) const {
    // The names of the files for each warning, in the order in which the warnings appear.
    struct {
        Phrase one, many;
        QStringList names = {};
    } changed{Phrase::OneFileChanged, Phrase::ManyFilesChanged},
        resubmitted{Phrase::OneFileChangedBeforeResubmission, Phrase::ManyFilesChangedBeforeResubmission},
        replaced{Phrase::OneOtherPhotoOrClip, Phrase::ManyOtherPhotosOrClips},
        missing{Phrase::OneFileMissing, Phrase::ManyFilesMissing};

    for (const auto& [drive, files] : changedFiles_)
        for (const ChangedFile& file : files) {
            const auto asset = Dbs::Assets()[file.AssetID];
            if (!asset)
                continue;
            // The command "Replace File" is disabled for an asset that is queued to be resubmitted. So its warning asks
            // the user to take it out of the queue first.
            auto& warning = file.Change == FileChange::Missing               ? missing
                            : file.Change == FileChange::OtherPhotoOrClip    ? replaced
                            : asset->Status() == AssetStatus::QueuedResubmit ? resubmitted
                                                                             : changed;
            warning.names << AssetTexts::GetLabel(*asset, file.IsRaster);
        }
    QStringList texts;
    for (const auto& [one, many, names] : {changed, resubmitted, replaced, missing})
        if (!names.isEmpty())
            texts << Env::rsc(Util::PlurifyRscIndex(int(names.size()), one, many), joinNames(names));
    return texts;
}

void UploadControlVM::UpdateQueueWarnings() {
    std::exchange(checkQueueStop_, {}).request_stop();
    if (!Macros::UploadAssets().Running()) {
        // The text about the last upload says how many assets the user still has to queue. Update it, because some may
        // be queued now.
        if (saysUploadEnded_)
            ShowAction(Macros::UploadAssets().GetResultText());
        return Forget(FindQueueWarningsAsync(checkQueueStop_.get_token()));
    }
    waitingKeywords_.clear();
    changedFiles_.clear();
    ShowProgressOrWarnings();
}

Task<> UploadControlVM::FindQueueWarningsAsync(std::stop_token stop) {
    QSet<QString> waitingKeywords;
    QHash<QString, QByteArray> driveOfFolder;
    std::map<QByteArray, std::vector<std::shared_ptr<const AssetFields>>> drives;
    TimeSlice timeSlice;
    for (const auto& asset : Dbs::Assets().UploadQueue()) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (stop.stop_requested())
            co_return;
        // Don't warn about the keywords of an asset while some of them still have to be looked up. The lookup may find
        // their terms without the user.
        if (!AssetMetadataWriter::HasKeywordsToLookUp(*asset))
            for (const QString& keyword : AssetMetadataWriter::GetUnknownOrAmbiguousKeywords(*asset))
                waitingKeywords << keyword;
        // If the agency may already have submitted the asset, its file can't be replaced any more.
        if (asset->SubmissionInDoubt())
            continue;
        const QString path = asset->FileOrRasterOrigPath();
        QByteArray& drive = driveOfFolder[QFileInfo(path).path()];
        if (drive.isEmpty())
            drive = FindMountPoint(path);
        drives[drive].push_back(asset->SharedData());
    }
    waitingKeywords_ = std::move(waitingKeywords);
    std::erase_if(changedFiles_, [&](const auto& known) { return !drives.contains(known.first); });
    ShowProgressOrWarnings();
    // Check each drive separately. Then a drive that doesn't respond can't delay the warnings about files on the
    // others.
    for (const auto& [drive, assets] : drives)
        Forget(WatchFilesOnDriveAsync(drive, assets, stop));
}

Task<> UploadControlVM::WatchFilesOnDriveAsync(QByteArray drive, std::vector<std::shared_ptr<const AssetFields>> assets,
                                               std::stop_token stop) {
    constexpr qint64 PauseMs = 3'000;
    for (;;) {
        std::vector<ChangedFile> files = co_await FindAndStoreChangesAsync(assets, stop);
        if (stop.stop_requested())
            co_return;
        std::erase_if(files, [](const ChangedFile& file) {
            const auto asset = Dbs::Assets()[file.AssetID];
            return !asset || !MustUserKnow(*asset, file);
        });
        std::ranges::for_each(files, AllowReplacingUploadedFile);
        const bool asksForDrive = std::ranges::any_of(files, [](const ChangedFile& file) {
            return IsOneOf(file.Change, {FileChange::Missing, FileChange::OtherPhotoOrClip});
        });
        changedFiles_[drive] = std::move(files);
        ShowProgressOrWarnings();
        if (!asksForDrive)
            co_return;
        co_await Delay(PauseMs, stop);
    }
}

void UploadControlVM::UpdateShutdownBox() {
    controls_.shutdownAfterUpload.SetSilentCheckedState(Dbs::Admin().ShutdownAfterUpload());
}

void UploadControlVM::SetUploadButtonState() {
    const bool running = Macros::UploadAssets().Running();
    controls_.uploadButton.SetText(Env::rsc(running ? Phrase::CancelUpload : Phrase::StartUpload));
    controls_.uploadButtonImage.SetName(running ? QStringLiteral("Close") : QStringLiteral("Upload"));
}

void UploadControlVM::OnUploadButtonClicked() {
    Dbs::Admin().CountUse(UIEvent::Upload);
    const bool cancels = Macros::UploadAssets().Running();
    const auto closed = alive_.get_token();
    // Copy this list now, because ShowConfigFormIfNeeded may close the pane.
    std::vector<ChangedFile> namedFiles;
    for (const auto& [drive, files] : changedFiles_)
        namedFiles.insert(namedFiles.end(), files.begin(), files.end());
    if (!cancels)
        Env::Platform().ShowConfigFormIfNeeded();
    // ShowConfigFormIfNeeded lets a new user sign in. Meanwhile, the main window may have replaced this pane by a new
    // one, which shows the upload. Then don't use the controls of this pane any more.
    if (!closed.stop_requested()) {
        ShowAction(Env::rsc(cancels ? Phrase::Canceling : Phrase::StartingUpload).append(Literals::Ellipsis));
        controls_.progress.SetIndeterminate(true);
    }
    if (cancels)
        return Macros::UploadAssets().Cancel();
    Forget(UploadAndReportAsync(std::move(namedFiles)));
}

} // namespace Velmora
