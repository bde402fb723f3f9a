#include "editing/AssetsFormVM.h"

#include "base/PathCheck.h"
#include "catalogue/Assets.h"
#include "catalogue/FileChange.h"
#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "runtime/BusyCursor.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Reason.h"
#include "submission/Reviews.h"
#include "undo/UndoAssetPosterTimecode.h"
#include "undo/UndoHandler.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// An operation such as a sync often changes many assets, one after the other. The form waits this long, so that it is
/// updated only once.
constexpr qint64 RefreshDelayMs = 100;

bool IsRemoved(const std::shared_ptr<Asset>& asset) {
    return !Dbs::Assets().ContainsKey(asset->ID());
}

/// Returns the reviewers' reasons and comment if they have rejected this asset or sent it back. Returns nothing for
/// other assets, and when the user has submitted the asset again.
QStringList GetReviewersReasons(const Asset& asset) {
    const bool isRejected = asset.Status() == AssetStatus::Rejected;
    const auto review = isRejected || asset.IsSentBack() ? Dbs::Reviews().GetForAsset(asset) : nullptr;
    if (!review || review->Status() != (isRejected ? ReviewStatus::Rejected : ReviewStatus::ToRevise))
        return {};
    QStringList lines;
    for (const auto& reason : review->ReasonList())
        lines << (reason->Description().isEmpty() ? reason->Title()
                                                  : reason->Title() % Literals::LabelSeparator % reason->Description());
    lines << review->Note();
    lines.removeAll(QString());
    return lines;
}

} // namespace

AssetsFormVM::AssetsFormVM(const Controls& controls)
    : controls_(controls),
      refreshTimer_([this] { runningUpdate_ ? refreshTimer_.Start(RefreshDelayMs) : Refresh(); }),
      timecodeSaveDelay_(500, [this] { SaveThumbTimecode(); }) {}

void AssetsFormVM::OnLoad() {
    controls_.generalPane.Load();
    controls_.keywordPane.Load();
    controls_.releasePane.Load();
    controls_.thumbnail.Load();
    Localize();
    connections_.emplace_back(controls_.thumbnail.TimecodeChanged.connect([this] { timecodeSaveDelay_.Start(); }));
    connections_.emplace_back(Dbs::UndoHandler().CommitRequested.connect([this] { timecodeSaveDelay_.Stop(); }));
    connections_.emplace_back(Dbs::UndoHandler().EditQueried.connect([this](const QUuid& asset, bool& isBeingEdited) {
        const auto shown = digest_->EditableAsset();
        isBeingEdited |= timecodeSaveDelay_.IsWaiting() && shown && shown->ID() == asset;
        isBeingEdited |= IsSelected(asset) && controls_.keywordPane.IsTyping();
    }));
    connections_.emplace_back(Dbs::UndoHandler().FinalCommitRequested.connect([this](const QUuid& asset) {
        if (!IsSelected(asset))
            return;
        // This asset is about to become read-only, so store what the user has typed. Don't call
        // CommitTypedTextAndEndEdit, because the user may still be typing for the other selected assets.
        Dbs::UndoHandler().CommitRequested();
        controls_.keywordPane.CommitTypedKeywords();
    }));
    connections_.emplace_back(Dbs::Assets().CollectionChangedUnthrottled.connect(
        [this](const CollectionChange<Asset>& change) { OnCatalogueChanged(change); }));
    // A sync stores the status of an asset first, and its review later. An event of the reviews also follows each
    // change of their reasons.
    connections_.emplace_back(
        Dbs::Reviews().CollectionChanged.connect([this](const CollectionChange<Review>&) { ShowMessage(); }));
    connections_.emplace_back(CachedPathCheck::Changed.connect([this](const QString&) {
        if (digest_->TotalAssetCount() == 1)
            ShowSingleThumbnail();
    }));
    connections_.emplace_back(Refs::Phrases().LanguageChanged.connect([this] {
        // These two panes set their texts only when they are loaded. So load them again to show the new language.
        for (VM* pane : std::initializer_list<VM*>{&controls_.generalPane, &controls_.releasePane}) {
            pane->Unload();
            pane->Load();
        }
        Localize();
        AddPendingUpdate({ThrottleReason::ViewChanged});
        Refresh();
    }));
    if (controls_.tabContainer)
        connections_.emplace_back(controls_.tabContainer->SelectionChanged.connect([this] {
            // Store what the user has typed on the previous tab, because the new tab may show it, too.
            Dbs::UndoHandler().CommitRequested();
            AddPendingUpdate({ThrottleReason::ViewChanged});
            Refresh();
        }));
    AddPendingUpdate({ThrottleReason::OtherItems});
    Refresh();
}

void AssetsFormVM::OnUnload() {
    timecodeSaveDelay_.Stop();
    connections_.clear();
    refreshTimer_.Stop();
    CancelRefresh();
    std::exchange(comparisonStop_, {}).request_stop();
    comparedFile_ = {};
    controls_.generalPane.Unload();
    controls_.keywordPane.Unload();
    controls_.releasePane.Unload();
    controls_.thumbnail.Unload();
}

void AssetsFormVM::Localize() {
    controls_.noSelectHelpText.SetText(Env::rsc(Phrase::SelectAssetsToEdit));
    controls_.generalLabel.SetText(Env::rsc(Phrase::General));
    controls_.keywordsLabel.SetText(Env::rsc(Phrase::Keywords));
    controls_.releasesLabel.SetText(Env::rsc(Phrase::Releases));
    controls_.keywordPane.Localize();
    controls_.thumbnail.Localize();
}

void AssetsFormVM::SetAssets(AssetDigest::AssetList assets) {
    // If only assets that can't be edited have left the selection, let the user continue typing. This happens when a
    // filter hides an asset that was just submitted.
    const bool continuesEdit = Dbs::UndoHandler().GetOpenEdit() && HasSameEditableAssets(assets);
    if (!continuesEdit)
        CommitTypedText();
    SetAssetsAndQueueUpdate(std::move(assets),
                            continuesEdit ? ThrottleReason::DataChanged : ThrottleReason::OtherItems);
    if (IsLoaded())
        Refresh();
}

void AssetsFormVM::SetAssetsAndQueueUpdate(AssetDigest::AssetList assets, ThrottleReason reason) {
    assets_ = std::move(assets);
    assetSet_.clear();
    assetSet_.reserve(qsizetype(assets_.size()));
    for (const auto& asset : assets_)
        assetSet_ << asset.get();
    AddPendingUpdate({reason});
    AssetsChanged();
}

bool AssetsFormVM::HasSameAssets(const AssetDigest::AssetList& assets) const {
    const auto removedCount = mayHaveRemovedAssets_ ? std::ranges::count_if(assets_, IsRemoved) : 0;
    return assets.size() + size_t(removedCount) == assets_.size()
           && std::ranges::all_of(assets, [this](const auto& asset) { return assetSet_.contains(asset.get()); });
}

bool AssetsFormVM::HasSameEditableAssets(const AssetDigest::AssetList& assets) const {
    const auto count = std::ranges::count_if(assets, std::mem_fn(&Asset::AllowEdit));
    return count > 0 && count == std::ranges::count_if(assets_, std::mem_fn(&Asset::AllowEdit))
           && std::ranges::all_of(assets, [this](const auto& asset) { return assetSet_.contains(asset.get()); });
}

bool AssetsFormVM::IsSelected(const QUuid& asset) const {
    return assetSet_.contains(Dbs::Assets()[asset].get());
}

void AssetsFormVM::CommitTypedText() {
    Dbs::UndoHandler().CommitTypedTextAndEndEdit();
    controls_.keywordPane.CommitTypedKeywords();
}

void AssetsFormVM::OnCatalogueChanged(const CollectionChange<Asset>& change) {
    if (change.item ? !assetSet_.contains(change.item.get()) : assets_.empty())
        return;
    mayHaveRemovedAssets_ |= change.action != CollectionChange<Asset>::Changed;
    // If RefreshAsync is running, its result will lack this change. Cancel it, and let the timer start it again. But if
    // the user has just selected these assets, let it finish: the form should show them soon, even without this change.
    if (runningUpdate_ && runningUpdate_->reason == ThrottleReason::DataChanged)
        CancelRefresh();
    AddPendingUpdate({ThrottleReason::DataChanged, change.guid});
    refreshTimer_.Start(RefreshDelayMs);
}

void AssetsFormVM::AddPendingUpdate(Update update) {
    if (!pendingUpdate_ || pendingUpdate_->changeID == Assets::BackgroundChangeID)
        pendingUpdate_ = update;
    else if (update.changeID != Assets::BackgroundChangeID && update.changeID != pendingUpdate_->changeID)
        pendingUpdate_->changeID.reset();
    if (update.reason != ThrottleReason::DataChanged)
        pendingUpdate_->reason = update.reason;
}

void AssetsFormVM::CancelRefresh() {
    std::exchange(refreshStop_, {}).request_stop();
    if (runningUpdate_)
        AddPendingUpdate(*std::exchange(runningUpdate_, {}));
}

void AssetsFormVM::Refresh() {
    refreshTimer_.Stop();
    CancelRefresh();
    // If some assets were removed from the catalogue, update the form as if only data had changed. Then the user can
    // continue typing for the other assets.
    if (std::exchange(mayHaveRemovedAssets_, false) && std::erase_if(assets_, IsRemoved) > 0)
        SetAssetsAndQueueUpdate(std::exchange(assets_, {}), ThrottleReason::DataChanged);
    runningUpdate_ = std::exchange(pendingUpdate_, {});
    Forget(RefreshAsync(refreshStop_.get_token()));
}

Task<> AssetsFormVM::RefreshAsync(std::stop_token stop) {
    // While an edit of many assets is running, only some of them have the new value. Don't update the form then,
    // because that would empty the field in which the user is typing.
    const auto isMidEdit = [reason = runningUpdate_->reason] {
        return reason == ThrottleReason::DataChanged && Dbs::UndoHandler().IsBusy();
    };
    bool wasMidEdit = false;
    std::optional<BusyCursor> busy;
    if (IsLoadingSelectedAssets())
        busy.emplace();
    std::shared_ptr<AssetDigest> digest;
    try {
        if (assets_.size() <= MaxAssetsOnMainThread) {
            digest = std::make_shared<AssetDigest>(assets_);
        } else {
            digest = co_await AssetDigest::CreateAsync(assets_, IsActive(Pane::General), IsActive(Pane::Keywords));
            if (stop.stop_requested())
                co_return;
            wasMidEdit = isMidEdit();
            if (!wasMidEdit && IsActive(Pane::Keywords))
                co_await controls_.keywordPane.ModelToViewAsync(runningUpdate_->reason, runningUpdate_->changeID,
                                                                digest, stop);
            co_await Yield();
        }
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AssetDigestFailed, std::current_exception());
    }
    if (stop.stop_requested())
        co_return;
    const Update update = *std::exchange(runningUpdate_, {});
    if (wasMidEdit || isMidEdit()) {
        AddPendingUpdate(update);
        refreshTimer_.Start(RefreshDelayMs);
        co_return;
    }
    if (update.reason != ThrottleReason::DataChanged)
        timecodeSaveDelay_.Stop();
    if (digest)
        digest_ = digest;
    ModelToView(update);
}

void AssetsFormVM::ModelToView(Update update) {
    try {
        ShowPanes(update);
        if (digest_->TotalAssetCount() == 1)
            ShowSingleThumbnail();
        else
            ShowThumbnailWall();
        ShowAssetCounts();
        ShowMessage();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AssetFormFailed, std::current_exception());
    }
}

bool AssetsFormVM::IsActive(Pane pane) const {
    return !controls_.tabContainer || controls_.tabContainer->SelectedIndex() == int(pane);
}

void AssetsFormVM::ShowPanes(Update update) {
    controls_.formOrEmpty.SetSelectedIndex(digest_->TotalAssetCount() > 0 ? 1 : 0);
    controls_.generalPane.EnableFields(digest_->EditableAssetCount() > 0);
    controls_.keywordPane.EnableFields(digest_->EditableAssetCount() > 0);
    if (IsActive(Pane::General))
        controls_.generalPane.ModelToView(update.reason, digest_);
    // For a larger selection, RefreshAsync has already updated the keyword pane.
    if (IsActive(Pane::Keywords) && size_t(digest_->TotalAssetCount()) <= MaxAssetsOnMainThread)
        controls_.keywordPane.ModelToView(update.reason, update.changeID, digest_);
    if (IsActive(Pane::Releases))
        controls_.releasePane.ModelToView(update.reason, digest_);
}

void AssetsFormVM::ShowSingleThumbnail() {
    controls_.thumbSelector.SetSelectedIndex(0);
    // Don't move the slider back to the stored frame while the user is choosing another one.
    if (timecodeSaveDelay_.IsWaiting())
        return;
    const auto editable = digest_->EditableAsset();
    const auto asset = editable ? editable : digest_->IgnoredAsset();
    const QString picture = asset->GetImagePath(ImgSize::Large);
    const QString file = asset->FilePath();
    const bool isVideo = editable && asset->AssetMediaType() == MediaType::Video && asset->ClipLength() > 0;
    if (isVideo)
        Forget(CachedPathCheck::RefreshAsync(file));
    controls_.thumbnail.SetEnabled(editable != nullptr);
    controls_.thumbnail.AllowFrameChoice(
        editable && Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(*editable, FieldDef::PosterTimecode));
    const auto fileSize = CachedPathCheck::GetSize(file);
    if (isVideo && fileSize && StillHasAddedClip(*asset, *fileSize))
        controls_.thumbnail.ShowVideo({.path = file,
                                       .fileSize = *fileSize,
                                       .picturePath = picture,
                                       .duration = asset->ClipLength() / DateTime::TicksPerMillisecond,
                                       .frameRate = asset->VideoFramerate(),
                                       .posterTimecode = asset->PosterTimecodeAsSpan()});
    else
        controls_.thumbnail.ShowPicture(picture);
}

bool AssetsFormVM::StillHasAddedClip(const Asset& video, qint64 currentSize) {
    if (video.FileSize() == 0 || currentSize == video.FileSize())
        return true;
    if (comparedFile_.assetID != video.ID() || comparedFile_.size != currentSize) {
        std::exchange(comparisonStop_, {}).request_stop();
        comparedFile_ = {video.ID(), currentSize};
        Forget(CompareWithAddedClipAsync(video.SharedData(), comparisonStop_.get_token()));
    }
    return comparedFile_.hasAddedClip;
}

Task<> AssetsFormVM::CompareWithAddedClipAsync(std::shared_ptr<const AssetFields> video, std::stop_token stop) {
    const auto changes = co_await FindAndStoreChangesAsync({video}, stop);
    ThrowIfStopped(stop);
    comparedFile_.hasAddedClip =
        std::ranges::all_of(changes, [](const ChangedFile& file) { return file.Change == FileChange::Metadata; });
    if (comparedFile_.hasAddedClip && digest_->TotalAssetCount() == 1)
        ShowSingleThumbnail();
}

void AssetsFormVM::ShowThumbnailWall() {
    controls_.thumbSelector.SetSelectedIndex(1);
    std::vector<std::shared_ptr<Asset>> thumbs;
    for (const auto* list : {&digest_->EditableAssets(), &digest_->IgnoredAssets()})
        for (const auto& asset : *list)
            if (thumbs.size() < MaxThumbs)
                thumbs.push_back(asset);
    if (std::ranges::is_permutation(thumbs, shownThumbs_))
        return;
    controls_.thumbWall.SetItems(thumbs);
    controls_.sliderHandler.OnThumbCountChanged(int(thumbs.size()));
    shownThumbs_ = std::move(thumbs);
}

void AssetsFormVM::ShowAssetCounts() {
    const bool isSingle = digest_->EditableAssetCount() == 1;
    controls_.selectedCount.SetText(
        isSingle ? Env::rsc(Phrase::OneSelected)
                 : Env::rsc(Phrase::CountSelected, QLocale().toString(digest_->TotalAssetCount())));
    for (const auto& [type, name, button] : controls_.counters) {
        const int count = digest_->TypeCount(type);
        button.SetVisible(count > 0);
        button.SetText(isSingle ? Env::rsc(name) : QLocale().toString(count));
        button.SetToolTip(Env::rsc(name));
    }
    const int ignored = digest_->IgnoredAssetCount();
    controls_.notEditableCount.SetVisible(ignored > 0);
    controls_.notEditableCount.SetText(Env::rsc(Phrase::NotEditable, QLocale().toString(ignored)));
    controls_.notEditableCount.SetToolTip(Env::rsc(Phrase::EditableStatuses));
}

void AssetsFormVM::ShowMessage() {
    QStringList lines;
    if (digest_->TotalAssetCount() == 1)
        lines = GetReviewersReasons(IsLocked() ? *digest_->IgnoredAsset() : *digest_->EditableAsset());
    const bool hasReasons = !lines.isEmpty();
    if (IsLocked())
        lines << Env::rsc(Phrase::EditableStatuses);
    const QString message = lines.join('\n');
    if (message == message_)
        return;
    message_ = message;
    controls_.message.SetVisible(!message.isEmpty());
    controls_.message.SetText(message);
    controls_.message.SetColor((hasReasons ? ColorName::Warning : ColorName::Plain).toString());
    MessageChanged();
}

void AssetsFormVM::SaveThumbTimecode() {
    const auto asset = digest_->EditableAsset();
    const auto timecode = controls_.thumbnail.PosterTimecode();
    if (asset && controls_.thumbnail.IsVideo() && timecode != asset->PosterTimecodeAsSpan())
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetPosterTimecode>(digest_->EditableAssets(), timecode));
}

} // namespace Velmora
