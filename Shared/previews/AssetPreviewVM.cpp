#include "previews/AssetPreviewVM.h"

#include "editing/AssetsFormVM.h"
#include "grids/AssetGrid.h"

namespace Velmora {

void AssetPreviewVM::OnUnload() {
    ListPreviewVM::OnUnload();
    if (form_)
        std::exchange(form_, nullptr)->Unload();
}

void AssetPreviewVM::OnModeChanged() {
    if (Mode() == PreviewMode::Edit) {
        if (!form_)
            (form_ = &MakeForm())->Load();
        OnEditSelectionChanged();
    } else if (form_) {
        // That stores what was typed last, and leaves the hidden form nothing to follow.
        form_->SetAssets({});
    }
}

void AssetPreviewVM::OnEditSelectionChanged() {
    // The list tells its selection whenever it was sorted or filtered, and the user may be typing.
    if (form_ && !form_->HasSameAssets(*Selection()))
        form_->SetAssets(*Selection());
}

void AssetPreviewVM::OnSliderChanged(int value) {
    if (form_)
        form_->OnSliderChanged(value);
}

void AssetPreviewVM::ExecAction(const QString& action, const QString& argument) {
    if (action == Enum<AssetGridCommand>::GetName(AssetGridCommand::Edit))
        AssetGrid::ExecEdit(*SharedList<Asset>(Selection()), ListGridVM);
    else
        ListPreviewVM::ExecAction(action, argument);
}

} // namespace Velmora
