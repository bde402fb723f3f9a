#pragma once

#include "editing/AssetsFormVM.h"

namespace Velmora {

/// The window that edits some assets beside the main window, and steps through the list that it was opened from.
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

    /// The list may be gone at any time: then there is nothing to step through.
    void EditAssets(AssetList assets, std::weak_ptr<IDataGridVM<Asset>> list);

    /// A list was opened. The editor goes on with it if it was stepping through that one before it was closed, and
    /// returns the asset to select there, if it shows a single one.
    std::shared_ptr<Asset> ReconnectToList(IDataGridVM<Asset>& list);

    /// Puts all its assets on the clipboard, as the asset list would.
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
    /// The list's section, also when the list is gone.
    std::optional<ViewSectionID> section_;
    std::vector<Connection> listConnections_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
