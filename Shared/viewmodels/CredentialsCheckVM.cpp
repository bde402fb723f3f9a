/*
 * Signs in with the entered user name and password and shows the outcome as text. A click starts
 * VerifyAsync, which checks the input, locks the button and awaits CheckCredentials. That function
 * turns refusals and exceptions alike into a message, so the controls are reset after a failure
 * too.
 */
#include "viewmodels/CredentialsCheckVM.h"

#include "base/Failure.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "services/QRNAuth.h"
#include "settings/Admin.h"

namespace Velmora {

static Task<QString> CheckCredentials(QRNKey brand, Credentials user, std::stop_token stop) {
    try {
        const QRN_AuthToken answer = co_await QRNAuth::GetLoginAsync(brand, user, stop);
        if (!answer.Token().isEmpty())
            co_return Env::rsc(Phrase::SignedInAs, user.UserName);
        // An empty token means refusal; the server's own description takes precedence over the
        // general phrase.
        co_return answer.error_description.isEmpty() ? Env::rsc(Phrase::SignInWasRefused) : answer.error_description;
    } catch (const std::exception&) {
        co_return GetUserReason(std::current_exception());
    }
}

void CredentialsCheckVM::OnLoad() {
    ui_.progress.SetIndeterminate(true);
    ui_.progress.SetVisible(false);
    onVerify_ = ui_.verify.Clicked.connect([this] { Forget(VerifyAsync()); });
}

Task<> CredentialsCheckVM::VerifyAsync() {
    const Credentials user = {ui_.userName.Text().trimmed(), ui_.password.Text().trimmed()};
    if (!user.ArePresent()) {
        ui_.result.SetText(Env::rsc(Phrase::EnterUserNameAndPassword));
        co_return;
    }
    Dbs::Admin().CountUse(brand_ == QRNKey::Agency ? UIEvent::VerifyAgency : UIEvent::VerifySecondBrand);
    ui_.progress.SetVisible(true);
    ui_.result.SetText({});
    ui_.verify.SetEnabled(false);
    // The local copy of the token outlives this object, whose destructor requests the stop.
    // ThrowIfStopped must therefore come before the members are used again.
    const std::stop_token stop = stop_.get_token();
    const QString resultText = co_await CheckCredentials(brand_, user, stop);
    ThrowIfStopped(stop);
    ui_.result.SetText(resultText);
    ui_.verify.SetEnabled(true);
    ui_.progress.SetVisible(false);
}

} // namespace Velmora
