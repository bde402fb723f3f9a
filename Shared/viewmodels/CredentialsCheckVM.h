#pragma once

#include "base/Task.h"
#include "services/QRNKey.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Tries a user name and password at one brand's image API, and stores neither. It stands ready, but the preferences
/// don't show it any more, since the portal's sign-in took the place of those.
class CredentialsCheckVM final : public VM {
public:
    struct Controls {
        ITextBoxVM& userName;
        ITextBoxVM& password;
        IButtonVM& verify;
        IProgressBarVM& progress;
        ILabelVM& result;
    };

    CredentialsCheckVM(QRNKey brand, Controls controls) : brand_(brand), ui_(controls) {}

    ~CredentialsCheckVM() override { stop_.request_stop(); }

protected:
    void OnLoad() override;

    void OnUnload() override { onVerify_.disconnect(); }

private:
    Task<> VerifyAsync();

    const QRNKey brand_;
    Controls ui_;
    Connection onVerify_;
    std::stop_source stop_;
};

} // namespace Velmora
