#pragma once

#include "base/Task.h"
#include "services/QRNKey.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Checks whether the image API of one of the agency's sites accepts a user name and password. Doesn't store them. So
/// far only tests use this class, because users sign in at the portal instead.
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
