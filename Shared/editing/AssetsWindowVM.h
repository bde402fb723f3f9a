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

    /// Called when the main window shows a new list. If it replaces the list from which this window was opened, the
    /// buttons use the new one. Then returns the asset to select there, if the window shows only one. Otherwise returns
    /// null.
    std::shared_ptr<Asset> ReconnectToList(IDataGridVM<Asset>& list);

    /// Copies all assets of the window to the clipboard, in the same way as the asset list.
    void CopyToClipboard() const;

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void Localize();
    void SetList(std::weak_ptr<IDataGridVM<Asset>> list);
    void ShowTitle();
    void UpdateButtonStates();
    void OnSizeChanged();
    void EditNeighbor(std::shared_ptr<Asset> (IDataGridVM<Asset>::*select)());

    const Controls controls_;
    std::weak_ptr<IDataGridVM<Asset>> list_;
    /// Identifies the list from which the window was opened, even after the list was destroyed.
    std::optional<ViewSectionID> section_;
    std::vector<Connection> listConnections_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
