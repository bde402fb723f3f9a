#pragma once

#include "previews/ListPreviewVMs.h"

namespace Velmora {

class Asset;
class AssetsFormVM;

/// The pane of the asset list, which can also show the form of the selected assets.
class AssetPreviewVM final : public ListPreviewVM<Asset> {
public:
    using ListPreviewVM::ListPreviewVM;

    /// Asked when the form is first shown. It puts the form on the pane's third tab.
    std::function<AssetsFormVM&()> MakeForm;

    /// What the editor steps through when a link opens it.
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
