#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Shows the program's version, its maker and the legal notes.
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
        /// The next three controls are null if the window doesn't have them.
        ILabelVM* legalNoteA = nullptr;
        ILabelVM* legalNoteB = nullptr;
        IButtonVM* goToPrivacy = nullptr;
    };

    explicit AboutVM(const Controls& controls) : controls_(controls) {}

    /// Raised when the user has clicked a button. The window should close then.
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
