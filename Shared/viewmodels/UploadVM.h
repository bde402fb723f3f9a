#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

class Asset;

/// The upload pane has two lists: the assets that can be queued for upload, and the queue. Its buttons move assets from
/// one to the other.
class UploadVM final : public VM {
public:
    /// A list, the label with its count, and the button that moves the selected assets to the other list.
    struct Side {
        ITableVM<Asset>& grid;
        ILabelVM& label;
        IButtonVM& move;
    };

    UploadVM(const Side& newAssets, const Side& queue) : new_(newAssets), queue_(queue) {}

    void Refresh();
    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void UpdateLabels();
    void UpdateButtons();

    Side new_;
    Side queue_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
