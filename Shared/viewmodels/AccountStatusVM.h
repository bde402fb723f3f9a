#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The button in the main window that shows whether the user is signed in, and under which name. A click opens the
/// preferences.
class AccountStatusVM final : public VM {
public:
    explicit AccountStatusVM(IButtonVM& button) : button_(button) {}

    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    enum class LoginState { Never, Running, SignedIn, SignedOut };

    void Login_StatusChanged(bool running);

    IButtonVM& button_;
    LoginState state_ = LoginState::Never;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
