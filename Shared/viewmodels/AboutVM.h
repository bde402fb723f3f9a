#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Tells which version of the program runs, who made it, and on what terms.
class AboutVM final : public VM {
public:
    struct Controls {
        IViewVM& window;
        ILabelVM& version;
        ILabelVM& company;
        ILabelVM& copyright;
        ILabelVM& lumbreLegal;
        ILabelVM& vlLegal;
        IButtonVM& goToVLSite;
        IButtonVM& close;
        /// A window may do without these.
        ILabelVM* legalNoteA = nullptr;
        ILabelVM* legalNoteB = nullptr;
        IButtonVM* goToPrivacy = nullptr;
    };

    explicit AboutVM(const Controls& controls) : controls_(controls) {}

    /// Every button ends the box.
    Event<> Done;

    void ModelToView();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    Controls controls_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
