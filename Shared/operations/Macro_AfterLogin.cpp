#include "operations/Macro_AfterLogin.h"

#include "base/Failure.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "portal/AccountRefresh.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "sync/Macro_Sync.h"

namespace Velmora {

void Macro_AfterLogin::Request(bool refresh) {
    if (!Running())
        Forget(RequestAsync(refresh));
}

Task<> Macro_AfterLogin::RequestAsync(bool refresh) {
    const Run run(*this);
    try {
        if (refresh)
            co_await RefreshUserDataAsync(run.Token());
        // RefreshUserDataAsync signs the user out if the uploads or royalty statements in the catalogue belong to
        // somebody else. Then stop here.
        if (!Dbs::Admin().Data().LoginData.AuthRefreshIsPossible())
            co_return;
        co_await FetchFieldRestrictionsFromKRTAsync(run.Token());
        ThrowIfStopped(run.Token());
        SignedIn();
        const auto failure =
            co_await CatchFailure(KRTCmd::SetKeywordsLocaleAsync(Dbs::Options().KeywordLanguage(), run.Token()));
        ThrowIfStopped(run.Token());
        // Continue after a failure, because the next steps don't need the keyword language.
        if (failure)
            VL::ReportAppEvent(AppEvent::TasksAfterSignInFailed, failure);
        if (Dbs::Admin().Data().Flags.Is(AdminFlag::AutoSync))
            co_await Macros::Sync().StartAsync();
        ThrowIfStopped(run.Token());
        Macros::UpdateRuntime().Request();
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::TasksAfterSignInFailed, std::current_exception());
    }
}

} // namespace Velmora
