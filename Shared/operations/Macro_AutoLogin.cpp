/*
 * Asks for a sign-in token and, if it gets one and no stop was requested, starts Macro_AfterLogin
 * with a refresh. An empty token ends the run without a report, but an exception is reported.
 */
#include "operations/Macro_AutoLogin.h"

#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "portal/KRTAuth.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"

namespace Velmora {

void Macro_AutoLogin::Request() {
    if (!Running())
        Forget(RequestAsync());
}

Task<> Macro_AutoLogin::RequestAsync() {
    const Run run(*this);
    try {
        const QString token = co_await KRTAuth::GetTokenAsync();
        if (!token.isEmpty() && !run.Token().stop_requested())
            Macros::AfterLogin().Request(true);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::AutoSignInFailed, std::current_exception());
    }
}

} // namespace Velmora
