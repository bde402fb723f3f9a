#include "editing/AssetsFormVM.h"

#include "runtime/Phrase.h"
#include "undo/UndoAssetPosterTimecode.h"
#include "undo/UndoHandler.h"

namespace Velmora {

AssetsFormVM::AssetsFormVM(const Controls& controls)
    : controls_(controls), timecodeSaveDelay_(500, [this] { SaveThumbTimecode(); }) {}

void AssetsFormVM::OnLoad() {
    controls_.generalPane.Load();
    controls_.releasePane.Load();
    controls_.thumbnail.Load();
    controls_.noSelectHelpText.SetText(Env::rsc(Phrase::SelectAssetsToEdit));
    onTimecode_ = controls_.thumbnail.TimecodeChanged.connect([this] { timecodeSaveDelay_.Start(); });
}

void AssetsFormVM::OnUnload() {
    timecodeSaveDelay_.Stop();
    onTimecode_.disconnect();
    controls_.generalPane.Unload();
    controls_.releasePane.Unload();
    controls_.thumbnail.Unload();
}

void AssetsFormVM::ModelToView(ThrottleReason reason, const std::vector<std::shared_ptr<Asset>>& assets) {
    if (reason != ThrottleReason::DataChanged)
        timecodeSaveDelay_.Stop();
    try {
        digest_ = std::make_shared<AssetDigest>(assets);
        ShowPanes(reason);
        if (digest_->TotalAssetCount() == 1)
            ShowSingleThumbnail();
        else
            ShowThumbnailWall();
        ShowCounts();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AssetFormFailed, std::current_exception());
    }
}

void AssetsFormVM::ShowPanes(ThrottleReason reason) {
    controls_.formOrEmpty.SetSelectedIndex(digest_->TotalAssetCount() > 0 ? 1 : 0);
    controls_.generalPane.EnableFields(digest_->EditableAssetCount() > 0);
    controls_.generalPane.ModelToView(reason, digest_);
    controls_.releasePane.ModelToView(digest_);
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
    controls_.thumbnail.SetEnabled(editable != nullptr);
    if (editable && asset->AssetMediaType() == MediaType::Video && asset->ClipLength() > 0 && QFileInfo::exists(file))
        controls_.thumbnail.ShowVideo({.path = file,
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
    controls_.selectedCount.SetText(isSingle ? Env::rsc(Phrase::OneSelected)
                                             : Env::rsc(Phrase::CountSelected, digest_->TotalAssetCount()));
    for (const auto& [type, name, button] : controls_.counters) {
        const int count = digest_->TypeCount(type);
        button.SetVisible(count > 0);
        button.SetText(isSingle ? Env::rsc(name) : QLocale().toString(count));
        button.SetToolTip(Env::rsc(name));
    }
    const int ignored = digest_->IgnoredAssetCount();
    controls_.notEditableCount.SetVisible(ignored > 0);
    controls_.notEditableCount.SetText(QLocale().toString(ignored) + ' ' + Env::rsc(Phrase::NotEditable));
}

void AssetsFormVM::SaveThumbTimecode() {
    const auto asset = digest_->EditableAsset();
    const auto timecode = controls_.thumbnail.PosterTimecode();
    if (asset && controls_.thumbnail.IsVideo() && timecode != asset->PosterTimecodeAsSpan())
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetPosterTimecode>(digest_->EditableAssets(), timecode));
}

} // namespace Velmora
