#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The part of the preferences in which the user signs in at the portal and signs out. If the preferences are closed, a
/// running sign-in continues.
class PortalSignInVM final : public VM {
public:
    struct Controls {
        IButtonVM& signInOrOut;
        IButtonVM& cancel;
        IButtonVM& help;
        IControlVM& signedInMark;
        ILabelVM& status;
        IProgressBarVM& progress;
        ILabelVM& result;
    };

    explicit PortalSignInVM(Controls controls) : ui_(controls) {}

    void ModelToView();

    static void Help_Clicked();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void SignInOrOut();

    Controls ui_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
