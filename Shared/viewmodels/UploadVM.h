#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

class Asset;

/// The two lists of the upload pane, of the assets that can be queued and of those that are, and the way between them.
class UploadVM final : public VM {
public:
    /// A list, its count, and the button that moves its selection to the other one.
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
