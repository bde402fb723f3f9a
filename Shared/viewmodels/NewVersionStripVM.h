#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The button that installs a newer version of the program. It is visible only if there is one.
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
