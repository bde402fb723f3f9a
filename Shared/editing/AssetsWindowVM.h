#pragma once

#include "editing/AssetsFormVM.h"

namespace Velmora {

/// The separate window that edits assets. Its buttons go to the previous and next asset in the list from which the
/// window was opened.
class AssetsWindowVM final : public VM {
public:
    struct Controls {
        ILabelVM& window;
        ISliderVM& sizeSlider;
        IButtonVM& selectPrevious;
        IButtonVM& selectNext;
        AssetsFormVM& form;
    };

    using AssetList = std::vector<std::shared_ptr<Asset>>;

    explicit AssetsWindowVM(const Controls& controls) : controls_(controls) {}

    /// `list` may be destroyed at any time. Then the buttons for the previous and next asset do nothing.
    void EditAssets(AssetList assets, std::weak_ptr<IDataGridVM<Asset>> list);

    /// Call this function when the main window has opened a list. If it replaces the list from which this window was
    /// opened, the buttons use it from now on. If this window then shows a single asset, returns this asset, so that
    /// the caller can select it in the list. Otherwise returns null.
    std::shared_ptr<Asset> ReconnectAndGetAssetToSelect(IDataGridVM<Asset>& reopenedList);

    /// Copies all assets of the window to the clipboard, in the same way as the asset list.
    void CopyMetadataToClipboard() const;

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void Localize();
    void SetList(std::weak_ptr<IDataGridVM<Asset>> list);
    void ShowTitle();
    void UpdateButtonStates();
    void OnPictureSizeSliderMoved();
    void EditNeighbor(std::shared_ptr<Asset> (IDataGridVM<Asset>::*select)());

    const Controls controls_;
    std::weak_ptr<IDataGridVM<Asset>> list_;
    /// The section of the main window that contains the list from which the window was opened. Still known after the
    /// list was destroyed.
    std::optional<ViewSectionID> section_;
    std::vector<Connection> listConnections_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
