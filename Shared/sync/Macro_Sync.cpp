#include "sync/Macro_Sync.h"

#include "base/ToUser.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Releases.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/SyncBoards.h"
#include "sync/SyncBriefs.h"

#include <QElapsedTimer>

namespace Velmora {

Task<> Macro_Sync::StartAsync() {
    if (Running() || !TestAndReportExecIsAllowed())
        co_return;
    QElapsedTimer elapsed;
    elapsed.start();
    {
        const Run running(*this);
        const SyncRun run{this, running.Token()};
        Env::Platform().PreventOSSystemSleep("Syncing with the agency");
        try {
            co_await RunStepsAsync(run, Dbs::Admin().Data().Flags);
        } catch (const TaskCancelled&) {
            ReportAction(Env::rsc(Phrase::Canceled));
            LogSynced(Env::rsc(Phrase::Sync), Env::rsc(Phrase::Canceled));
        } catch (...) {
            run.ShowFailure();
            LogSynced(Env::rsc(Phrase::Sync), ToUser(std::current_exception()));
            VL::ReportAppEvent(AppEvent::SyncStepFailed, std::current_exception());
        }
    }
    SetProgress(0);
    Env::Platform().AllowOSSystemSleep();
    Dbs::Admin().NotifyChanged();
    VL::ReportAppEvent(AppEvent::SyncFinished, nullptr, QString("%1 ms").arg(elapsed.elapsed()));
    if (const QStringList messages = std::exchange(messages_, {}); !messages.isEmpty())
        Env::Platform().ShowAlertDialog(messages.join("\n\n"), AlertStyle::Warning);
}

Task<> Macro_Sync::RunStepsAsync(SyncRun run, AdminFlags asked) {
    run.Doing(Env::rsc(Phrase::Syncing));
    const bool batchesAreLevel = co_await PortalStepsAsync(run, asked);
    const bool boardsAreLevel = co_await ServiceStepsAsync(run, asked);
    // Both skip what is older than this time, so it moves only when nothing older is left to fetch.
    if (batchesAreLevel && boardsAreLevel && !run.Cancelled())
        Dbs::Admin().Change([&run](AdminFields& f) { f.LastSyncOn = run.StartedAt; });
    ReportAction(Env::rsc(Phrase::SyncEnded));
}

Task<bool> Macro_Sync::PortalStepsAsync(SyncRun run, AdminFlags) {
    run.Doing(Env::rsc(Phrase::CheckingReleases));
    co_await Dbs::Releases().CalcMissingHashes();
    co_return true;
}

Task<bool> Macro_Sync::ServiceStepsAsync(SyncRun run, AdminFlags asked) {
    const Options& options = Dbs::Options();
    Admin& admin = Dbs::Admin();
    const bool wholePortfolio = asked.Is(AdminFlag::ImportFullPortfolio);
    if (!run.Cancelled() && admin.UserDataIsValid() && !options.Is(Switch::SkipPortfolioImport)
        && (wholePortfolio || asked.Is(AdminFlag::SyncPortfolio))) {
        if (co_await Macros::GetPortfolio().ImportAsync(run, wholePortfolio) && wholePortfolio)
            admin.Change([](AdminFields& f) { f.Flags.Set(AdminFlag::ImportFullPortfolio, false); });
    }
    if (!run.Cancelled() && !options.Is(Switch::SkipBriefSync) && asked.Is(AdminFlag::SyncBriefs))
        co_await SyncBriefsAsync(run);

    bool boardsAreLevel = true;
    for (const BoardSource source : {BoardSource::Lumbre, BoardSource::Quarrin}) {
        const bool isOwnSite = source == BoardSource::Lumbre ? admin.DomainIsLUMBRE() : admin.DomainIsQUARRIN();
        if (!run.Cancelled() && !options.Is(Switch::SkipBoardImport) && asked.Is(AdminFlag::SyncBoards)
            && (isOwnSite || options.Is(Switch::EnableBoardsFromNonDomain)))
            boardsAreLevel &= co_await SyncBoardsAsync(run, source, false);
    }
    co_return boardsAreLevel;
}

} // namespace Velmora
