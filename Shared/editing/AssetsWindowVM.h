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

    /// Call this function for each list that the main window opens. When the user leaves a section and comes back, the
    /// section has a new list, and the buttons for the previous and next asset need it. Returns the asset that the
    /// caller should select in the list, or null.
    std::shared_ptr<Asset> ReconnectAndGetAssetToSelect(IDataGridVM<Asset>& reopenedList);

    /// Copies the metadata of the assets in this window, like the command "Copy" of the asset list.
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
    /// The section of the main window to which `list_` belongs. Still known after the list was destroyed.
    std::optional<ViewSectionID> section_;
    std::vector<Connection> listConnections_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
