#pragma once

#include "previews/ListPreviewVMs.h"

namespace Velmora {

class Asset;
class AssetsFormVM;

/// The preview pane beside the asset list. Its edit mode shows a form for the selected assets.
class AssetPreviewVM final : public ListPreviewVM<Asset> {
public:
    using ListPreviewVM::ListPreviewVM;

    /// Returns the form of the edit mode, which is in the pane's third tab. Called when the pane first needs the form.
    std::function<AssetsFormVM&()> MakeForm;

    /// The asset list beside the pane. If a link on the page opens the editor, the user can go through the assets of
    /// this list there.
    std::weak_ptr<IDataGridVM<Asset>> ListGridVM;

private:
    void OnUnload() override;
    void OnModeChanged() override;
    void OnEditSelectionChanged() override;
    void OnSliderChanged(int value) override;
    void ExecAction(const QString& action, const QString& argument) override;

    AssetsFormVM* form_ = nullptr;
};

} // namespace Velmora
