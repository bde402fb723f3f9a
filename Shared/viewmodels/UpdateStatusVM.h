#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The part of the preferences that tells whether there is a newer version of the program. The option for beta versions
/// is stored immediately.
class UpdateStatusVM final : public VM {
public:
    struct Controls {
        ILabelVM& status;
        ILabelVM& details;
        ICheckBoxVM& checkBeta;
        IButtonVM& update;
    };

    explicit UpdateStatusVM(Controls controls) : ui_(controls) {}

    void ModelToView();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    Controls ui_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
