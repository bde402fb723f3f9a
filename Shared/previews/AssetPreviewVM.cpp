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
        // Take the assets out of the hidden form. This stores what the user has typed last, and the form no longer
        // needs updates.
        form_->SetAssets({});
    }
}

void AssetPreviewVM::OnEditSelectionChanged() {
    // The list also reports its selection after sorting and filtering. If it's the same, leave the form alone, because
    // the user may be typing.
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
