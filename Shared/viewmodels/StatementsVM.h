#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <vector>

namespace Velmora {

/// Two buttons beside the list of statements. One imports statement files, the other opens the help page about them.
class StatementsVM final : public VM {
public:
    StatementsVM(IButtonVM& help, IButtonVM& import) : help_(help), import_(import) {}

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void Localize();

    IButtonVM& help_;
    IButtonVM& import_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
