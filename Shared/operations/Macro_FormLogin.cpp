#include "operations/Macro_FormLogin.h"

#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "portal/AccountRefresh.h"
#include "portal/KRTAuth.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "sync/Macro_Sync.h"
#include "upload/Macro_UploadAssets.h"

#include <QScopeGuard>

#include <cmath>

namespace Velmora {

namespace {

constexpr int MaxWaitSeconds = 120;

/// True if the program should ask now whether the user has signed in. `seconds` is the time since the sign-in page was
/// opened. Nobody signs in within two seconds. After half a minute, asking every five seconds is enough.
bool IsTimeToPoll(int seconds) {
    return seconds > 2 && (seconds < 30 || seconds % 5 == 0);
}

} // namespace

void Macro_FormLogin::Request() {
    if (!Running())
        Forget(RequestAsync());
}

Task<> Macro_FormLogin::RequestAsync() {
    const std::stop_token stop = stop_ = NewStopToken();
    waitedSeconds_.reset();
    failure_.reset();
    SetRunning(true);
    try {
        // Stop the upload and the sync. Another user may sign in next, and the current user's work must not get into
        // that user's account.
        Macros::UploadAssets().CancelButKeepQueue();
        Macros::Sync().Cancel();
        Dbs::Admin().ForgetPortalSignIn();
        KRTAuth::InvalidateAuthToken();
        SetProgress(1);
        const QString address = co_await KRTAuth::GetLoginV2UrlAsync();
        if (stop.stop_requested())
            co_return;
        if (!IsSecureAddress(QUrl(address)))
            throw Exception(QStringLiteral("The relay named no secure page to sign in on"));
        waitedSeconds_ = 0;
        // If the browser doesn't open, the user can open it and paste the address.
        Env::Platform().StoreToClipboard(address);
        Env::Platform().ShowInBrowser(address);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::SignInPageFailed, std::current_exception());
        // If this sign-in was cancelled, the user may have started another one by now. Don't end that one.
        if (!stop.stop_requested()) {
            failure_ = Phrase::SignInServiceFailed;
            SetRunning(false);
        }
    }
}

void Macro_FormLogin::PollForSignInOnTimerTick() {
    if (stop_.stop_requested())
        SetRunning(false);
    if (!Running() || !waitedSeconds_)
        return;
    const int seconds = ++*waitedSeconds_;
    SetProgress(int(std::nearbyint(seconds * 100.0 / MaxWaitSeconds)));
    if (IsTimeToPoll(seconds) && !isPollActive_)
        Forget(PollForFinishedSignInAsync());
}

Task<bool> Macro_FormLogin::AcceptSignInAsync(PortalSignIn signIn) {
    try {
        co_return co_await VerifyAndStoreSignInAsync(std::move(signIn), stop_);
    } catch (const std::exception&) {
        if (!stop_.stop_requested())
            failure_ = Phrase::AccountDetailsNotRead;
        co_return false;
    }
}

Task<> Macro_FormLogin::PollForFinishedSignInAsync() {
    isPollActive_ = true;
    const auto endPoll = qScopeGuard([this] { isPollActive_ = false; });
    try {
        if (const PortalSignIn signIn = co_await KRTAuth::GetLoginV2TokenAsync(); signIn.IsComplete()) {
            waitedSeconds_.reset();
            while (Macros::UploadAssets().Running() || Macros::Sync().Running())
                co_await Delay(100);
            const bool isAccepted = co_await AcceptSignInAsync(signIn);
            SetRunning(false);
            if (isAccepted)
                Macros::AfterLogin().Request(false);
        }
    } catch (const std::exception&) {
        // Report the failure, but don't end the sign-in. The user may still be signing in, so the next poll tries
        // again.
        VL::ReportAppEvent(AppEvent::SignInPollFailed, std::current_exception());
    }
    if (Running() && waitedSeconds_ > MaxWaitSeconds) {
        failure_ = Phrase::SignInNotCompleted;
        SetRunning(false);
    }
}

} // namespace Velmora
