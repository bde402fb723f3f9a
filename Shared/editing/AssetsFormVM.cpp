#include "editing/AssetsFormVM.h"

#include "base/LookAt.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "runtime/BusySign.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "undo/UndoAssetPosterTimecode.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

/// Changes come in bursts.
constexpr qint64 RefreshDelay = 100;

bool IsGone(const std::shared_ptr<Asset>& asset) {
    return !Dbs::Assets().ContainsKey(asset->ID());
}

} // namespace

AssetsFormVM::AssetsFormVM(const Controls& controls)
    : controls_(controls),
      refreshSoon_([this] { preparing_ ? refreshSoon_.Start(RefreshDelay) : Refresh(); }),
      timecodeSaveDelay_(500, [this] { SaveThumbTimecode(); }) {}

void AssetsFormVM::OnLoad() {
    controls_.generalPane.Load();
    controls_.keywordPane.Load();
    controls_.releasePane.Load();
    controls_.thumbnail.Load();
    Localize();
    connections_.emplace_back(controls_.thumbnail.TimecodeChanged.connect([this] { timecodeSaveDelay_.Start(); }));
    connections_.emplace_back(Dbs::UndoHandler().EditsDue.connect([this] { timecodeSaveDelay_.Stop(); }));
    connections_.emplace_back(Dbs::UndoHandler().EditAskedFor.connect([this](const QUuid& asset, bool& isHeldBack) {
        const auto shown = digest_->EditableAsset();
        isHeldBack |= timecodeSaveDelay_.IsWaiting() && shown && shown->ID() == asset;
        isHeldBack |= IsSelected(asset) && controls_.keywordPane.IsTyping();
    }));
    connections_.emplace_back(Dbs::UndoHandler().LastEditsDue.connect([this](const QUuid& asset) {
        if (!IsSelected(asset))
            return;
        // Nobody has left the field: whoever deletes a slip there still gives the other assets their own texts back.
        Dbs::UndoHandler().EditsDue();
        controls_.keywordPane.EnterTyped();
    }));
    connections_.emplace_back(Dbs::Assets().CollectionChangedUnthrottled.connect(
        [this](const CollectionChange<Asset>& change) { CatalogueChanged(change); }));
    connections_.emplace_back(Glance::Changed.connect([this](const QString&) {
        if (digest_->TotalAssetCount() == 1)
            ShowSingleThumbnail();
    }));
    connections_.emplace_back(Refs::Phrases().LanguageChanged.connect([this] {
        // These two take their texts as they load.
        for (VM* pane : std::initializer_list<VM*>{&controls_.generalPane, &controls_.releasePane}) {
            pane->Unload();
            pane->Load();
        }
        Localize();
        Note({ThrottleReason::ViewChanged});
        Refresh();
    }));
    if (controls_.tabContainer)
        connections_.emplace_back(controls_.tabContainer->SelectionChanged.connect([this] {
            // What was typed on the tab before is there for this one.
            Dbs::UndoHandler().EditsDue();
            Note({ThrottleReason::ViewChanged});
            Refresh();
        }));
    Note({ThrottleReason::OtherItems});
    Refresh();
}

void AssetsFormVM::OnUnload() {
    timecodeSaveDelay_.Stop();
    connections_.clear();
    refreshSoon_.Stop();
    StopPreparing();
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
    // A filter may hide what was just submitted. What is being typed goes on for the others.
    const bool goesOn = Dbs::UndoHandler().Open() && HasEditable(assets);
    if (!goesOn)
        StoreTyped();
    Take(std::move(assets), goesOn ? ThrottleReason::DataChanged : ThrottleReason::OtherItems);
    if (IsLoaded())
        Refresh();
}

void AssetsFormVM::Take(AssetDigest::AssetList assets, ThrottleReason reason) {
    assets_ = std::move(assets);
    selected_.clear();
    selected_.reserve(qsizetype(assets_.size()));
    for (const auto& asset : assets_)
        selected_ << asset.get();
    Note({reason});
    AssetsChanged();
}

bool AssetsFormVM::HasAssets(const AssetDigest::AssetList& assets) const {
    const auto gone = mayBeGone_ ? std::ranges::count_if(assets_, IsGone) : 0;
    return assets.size() + size_t(gone) == assets_.size()
           && std::ranges::all_of(assets, [this](const auto& asset) { return selected_.contains(asset.get()); });
}

bool AssetsFormVM::HasEditable(const AssetDigest::AssetList& assets) const {
    const auto count = std::ranges::count_if(assets, std::mem_fn(&Asset::AllowEdit));
    return count > 0 && count == std::ranges::count_if(assets_, std::mem_fn(&Asset::AllowEdit))
           && std::ranges::all_of(assets, [this](const auto& asset) { return selected_.contains(asset.get()); });
}

bool AssetsFormVM::IsSelected(const QUuid& asset) const {
    return selected_.contains(Dbs::Assets()[asset].get());
}

void AssetsFormVM::StoreTyped() {
    Dbs::UndoHandler().LeaveField();
    controls_.keywordPane.EnterTyped();
}

void AssetsFormVM::CatalogueChanged(const CollectionChange<Asset>& change) {
    if (change.item ? !selected_.contains(change.item.get()) : assets_.empty())
        return;
    mayBeGone_ |= change.action != CollectionChange<Asset>::Changed;
    // A digest that is being made doesn't know of this. One of other assets is better than none.
    if (preparing_ && preparing_->reason == ThrottleReason::DataChanged)
        StopPreparing();
    Note({ThrottleReason::DataChanged, change.guid});
    refreshSoon_.Start(RefreshDelay);
}

void AssetsFormVM::Note(Update update) {
    if (!pending_ || pending_->changeID == Assets::BackgroundChangeID)
        pending_ = update;
    else if (update.changeID != Assets::BackgroundChangeID && update.changeID != pending_->changeID)
        pending_->changeID.reset();
    if (update.reason != ThrottleReason::DataChanged)
        pending_->reason = update.reason;
}

void AssetsFormVM::StopPreparing() {
    std::exchange(refreshing_, {}).request_stop();
    if (preparing_)
        Note(*std::exchange(preparing_, {}));
}

void AssetsFormVM::Refresh() {
    refreshSoon_.Stop();
    StopPreparing();
    // What is being typed goes on for those that stay.
    if (std::exchange(mayBeGone_, false) && std::erase_if(assets_, IsGone) > 0)
        Take(std::exchange(assets_, {}), ThrottleReason::DataChanged);
    preparing_ = std::exchange(pending_, {});
    Forget(RefreshAsync(refreshing_.get_token()));
}

Task<> AssetsFormVM::RefreshAsync(std::stop_token stop) {
    // Halfway through an edit the assets differ, and the field that is being typed in would be emptied for it.
    const auto isMidEdit = [reason = preparing_->reason] {
        return reason == ThrottleReason::DataChanged && Dbs::UndoHandler().IsBusy();
    };
    bool wasMidEdit = false;
    std::optional<BusySign> busy;
    if (IsBehind())
        busy.emplace();
    std::shared_ptr<AssetDigest> digest;
    try {
        if (assets_.size() <= MostAtOnce) {
            digest = std::make_shared<AssetDigest>(assets_);
        } else {
            digest = co_await AssetDigest::CreateAsync(assets_, IsActive(Pane::General), IsActive(Pane::Keywords));
            if (stop.stop_requested())
                co_return;
            wasMidEdit = isMidEdit();
            if (!wasMidEdit && IsActive(Pane::Keywords))
                co_await controls_.keywordPane.ModelToViewAsync(preparing_->reason, preparing_->changeID, digest, stop);
            co_await Yield();
        }
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AssetDigestFailed, std::current_exception());
    }
    if (stop.stop_requested())
        co_return;
    const Update update = *std::exchange(preparing_, {});
    if (wasMidEdit || isMidEdit()) {
        Note(update);
        refreshSoon_.Start(RefreshDelay);
        co_return;
    }
    if (update.reason != ThrottleReason::DataChanged)
        timecodeSaveDelay_.Stop();
    const bool wasLocked = IsLocked();
    if (digest)
        digest_ = digest;
    ModelToView(update);
    if (IsLocked() != wasLocked)
        LockChanged();
}

void AssetsFormVM::ModelToView(Update update) {
    try {
        ShowPanes(update);
        if (digest_->TotalAssetCount() == 1)
            ShowSingleThumbnail();
        else
            ShowThumbnailWall();
        ShowCounts();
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
    // It has shown a larger selection already.
    if (IsActive(Pane::Keywords) && size_t(digest_->TotalAssetCount()) <= MostAtOnce)
        controls_.keywordPane.ModelToView(update.reason, update.changeID, digest_);
    if (IsActive(Pane::Releases))
        controls_.releasePane.ModelToView(update.reason, digest_);
}

void AssetsFormVM::ShowSingleThumbnail() {
    controls_.thumbSelector.SetSelectedIndex(0);
    // The user is choosing another frame.
    if (timecodeSaveDelay_.IsWaiting())
        return;
    const auto editable = digest_->EditableAsset();
    const auto asset = editable ? editable : digest_->IgnoredAsset();
    const QString picture = asset->GetImagePath(ImgSize::Large);
    const QString file = asset->FilePath();
    const bool isVideo = editable && asset->AssetMediaType() == MediaType::Video && asset->ClipLength() > 0;
    if (isVideo)
        Forget(Glance::At(file));
    controls_.thumbnail.SetEnabled(editable != nullptr);
    controls_.thumbnail.AllowChoice(
        editable && Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(*editable, FieldDef::PosterTimecode));
    if (isVideo && Glance::IsThere(file))
        controls_.thumbnail.ShowVideo({.path = file,
                                       .size = asset->FileSize(),
                                       .picture = picture,
                                       .duration = asset->ClipLength() / DateTime::TicksPerMillisecond,
                                       .frameRate = asset->VideoFramerate(),
                                       .posterTimecode = asset->PosterTimecodeAsSpan()});
    else
        controls_.thumbnail.ShowPicture(picture);
}

void AssetsFormVM::ShowThumbnailWall() {
    controls_.thumbSelector.SetSelectedIndex(1);
    std::vector<std::shared_ptr<Asset>> thumbs;
    for (const auto* list : {&digest_->EditableAssets(), &digest_->IgnoredAssets()})
        for (const auto& asset : *list)
            if (thumbs.size() < MostThumbs)
                thumbs.push_back(asset);
    if (std::ranges::is_permutation(thumbs, shownThumbs_))
        return;
    controls_.thumbWall.SetItems(thumbs);
    controls_.sliderHandler.OnThumbCountChanged(int(thumbs.size()));
    shownThumbs_ = std::move(thumbs);
}

void AssetsFormVM::ShowCounts() {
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
    controls_.whyLocked.SetVisible(IsLocked());
    controls_.whyLocked.SetText(Env::rsc(Phrase::EditableStatuses));
}

void AssetsFormVM::SaveThumbTimecode() {
    const auto asset = digest_->EditableAsset();
    const auto timecode = controls_.thumbnail.PosterTimecode();
    if (asset && controls_.thumbnail.IsVideo() && timecode != asset->PosterTimecodeAsSpan())
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetPosterTimecode>(digest_->EditableAssets(), timecode));
}

} // namespace Velmora
