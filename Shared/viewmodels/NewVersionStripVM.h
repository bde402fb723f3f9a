#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The button that offers a newer version of the program, while there is one.
class NewVersionStripVM final : public VM {
public:
    explicit NewVersionStripVM(IButtonVM& button) : button_(button) {}

    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    IButtonVM& button_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
