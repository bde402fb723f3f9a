#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

class Macro;

/// Shows the progress of operations such as imports. The strip is visible while at least one of the operations in
/// `imports` is running.
class ImportStatusStripVM : public VM {
public:
    ImportStatusStripVM(IControlVM& strip, IProgressBarVM& progress, ILabelVM& action, std::vector<Macro*> imports);

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void UpdateVisibility();

    IControlVM& strip_;
    IProgressBarVM& progress_;
    ILabelVM& action_;
    const std::vector<Macro*> imports_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
