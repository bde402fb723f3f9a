#include "sync/Macro_Sync.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AggregateBoardSales.h"
#include "operations/Macros.h"
#include "portal/AccountRefresh.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/KeepAwake.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Releases.h"
#include "sync/BatchSync.h"
#include "sync/CatalogueCleanup.h"
#include "sync/ContributionPull.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/Macro_ImportV2Data.h"
#include "sync/MetadataPush.h"
#include "sync/ReleaseSync.h"
#include "sync/ReviewSync.h"
#include "sync/SyncBoards.h"
#include "sync/SyncBriefs.h"
#include "upload/RetrySchedule.h"

#include <QElapsedTimer>

namespace Velmora {

namespace {

/// Returns the assets that the reviewers have sent back and that the user hasn't revised yet.
Task<QSet<QUuid>> FindAssetsToReviseAsync() {
    QSet<QUuid> ids;
    TimeSlice timeSlice;
    for (const auto& asset : Dbs::Assets().AsList()) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (asset->Status() == AssetStatus::Revise)
            ids << asset->ID();
    }
    co_return ids;
}

} // namespace

Task<> Macro_Sync::StartAsync() {
    if (Running() || !TestAndReportExecIsAllowed())
        co_return;
    QElapsedTimer elapsed;
    elapsed.start();
    firstFailure_.clear();
    {
        // The steps catch their own exceptions, so this event is the only sign of a failure.
        const Connection onFailure = StepEntry::FailureLogged.connect([this](const QString& result) {
            if (firstFailure_.isEmpty())
                firstFailure_ = result;
        });
        const Run running(*this);
        const SyncRun run{this, running.Token()};
        const KeepAwake keepAwake(Env::rsc(Phrase::Syncing));
        try {
            co_await RunStepsAsync(run, Dbs::Admin().Data().Flags);
        } catch (const TaskCancelled&) {
            ShowAndAnnounce(Env::rsc(Phrase::Canceled));
            LogSyncResult(Env::rsc(Phrase::Sync), Env::rsc(Phrase::Canceled));
        } catch (...) {
            ShowAndAnnounce(GetResultTextForUser(std::current_exception()));
            StepEntry(Phrase::Sync).LogFailure(AppEvent::SyncStepFailed);
        }
    }
    SetProgress(0);
    Dbs::Admin().NotifyChanged();
    VL::ReportAppEvent(AppEvent::SyncFinished, nullptr, QString("%1 ms").arg(elapsed.elapsed()));
    if (const QStringList messages = std::exchange(messages_, {}); !messages.isEmpty())
        Env::Platform().ShowAlertDialog(messages.join("\n\n"), AlertStyle::Warning);
}

Task<> Macro_Sync::RunStepsAsync(SyncRun run, AdminFlags flags) {
    run.ShowAction(Env::rsc(Phrase::Syncing));
    Announced(Env::rsc(Phrase::Syncing));
    const QSet<QUuid> knownAssetsToRevise = co_await FindAssetsToReviseAsync();
    co_await RunPreparationStepsAsync(run, flags);
    // The next sync may skip batches that haven't changed on the portal since LastSyncOn. So set LastSyncOn to the
    // start of this sync, and only if this sync has read all changes in the list of batches.
    if (co_await RunPortalStepsAsync(run, flags) && !run.Cancelled())
        Dbs::Admin().Change([&run](AdminFields& f) { f.LastSyncOn = run.StartedAt; });
    // Merge duplicates only after the portal steps, which have stored the IDs that show which assets are the same.
    for (const bool byLumbreID : {false, true})
        if (!run.Cancelled() && !Dbs::Options().Is(Switch::SkipAssetDedup))
            co_await DedupAssets(byLumbreID);
    if (!run.Cancelled() && flags.Is(AdminFlag::AllowV2Import) && Macro_ImportV2Data::CanBeImported())
        if (const QString message = co_await Macros::ImportV2Data().ImportAsync(run); !message.isEmpty())
            messages_ << message;
    co_await ImportBriefsBoardsAndPortfolioAsync(run, flags);
    // Add up the sales of each board again: the sync may have added boards, or assets that are on a board.
    Macros::AggregateBoardSales().Aggregate();
    const QString failure = firstFailure_.isEmpty() ? QString() : QStringLiteral(" – ") + firstFailure_;
    ReportAction(Env::rsc(Phrase::SyncEnded) + failure);
    // Screen readers announce only this text. So it must say whether the sync was cancelled, and how many assets the
    // reviewers have sent back.
    QString result = Env::rsc(run.Cancelled() ? Phrase::Canceled : Phrase::SyncEnded) + failure;
    if (const auto newAssetsToRevise = co_await FindAssetsToReviseAsync() - knownAssetsToRevise;
        !newAssetsToRevise.isEmpty())
        result += u'\n' + Env::rsc(Phrase::NewToRevise, newAssetsToRevise.size());
    Announced(result);
}

Task<> Macro_Sync::RunPreparationStepsAsync(SyncRun run, AdminFlags flags) {
    if (!Dbs::Admin().UserDataIsValid() && !Dbs::Options().Is(Switch::SkipUserDataRefresh))
        if (!co_await RefreshUserDataAsync(run.Token) && !run.Cancelled())
            StepEntry(Phrase::Sync)
                .LogFailure(
                    Env::rsc(Dbs::Admin().MemberConfigNeeded() ? Phrase::NotSignedIn : Phrase::AccountDetailsNotRead));
    if (!run.Cancelled()) {
        run.ShowAction(Env::rsc(Phrase::CheckingReleases));
        co_await Dbs::Releases().CalcMissingHashes();
    }
    if (!run.Cancelled() && flags.Is(AdminFlag::ResetNominations)) {
        co_await ResetNominationsAndPubStates();
        Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::ResetNominations, false); });
    }
}

Task<bool> Macro_Sync::RunPortalStepsAsync(SyncRun run, AdminFlags flags) {
    if (run.Cancelled())
        co_return false;
    const bool fullSync = flags.Is(AdminFlag::FullSyncRequested);
    const BatchesToPull batches = co_await GetBatchesAsync(run, Dbs::Admin().Data().IntegrationID, fullSync);
    if (batches.Complete && fullSync)
        Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::FullSyncRequested, false); });
    if (!run.Cancelled() && flags.Is(AdminFlag::SyncToKRT))
        co_await SendAssetsAsync(run);
    if (run.Cancelled() || batches.IDs.isEmpty())
        co_return batches.Complete;

    const QList<PulledBatch> pulledBatches = co_await GetAssetsAsync(run, batches.IDs);
    if (!Dbs::Options().Is(Switch::SkipLogReleasesAtSync))
        co_await LogBatchReleasesAsync(run, batches.IDs);
    if (run.Cancelled())
        co_return false;
    const QSet<QUuid> idsWithReviews = co_await GetReviewsAsync(run, batches.IDs);
    // MarkPulled makes the next sync skip the batch if it hasn't changed. Don't call it if the account's data are
    // missing: without them, this sync couldn't read all fields of the assets, so the next one has to get the batch
    // again.
    for (const PulledBatch& batch : pulledBatches)
        if (idsWithReviews.contains(batch.ID) && Dbs::Admin().UserDataIsValid())
            MarkPulled(batch);
    co_return batches.Complete;
}

Task<> Macro_Sync::ImportBriefsBoardsAndPortfolioAsync(SyncRun run, AdminFlags flags) {
    const Options& options = Dbs::Options();
    Admin& admin = Dbs::Admin();
    const bool wholePortfolio = flags.Is(AdminFlag::ImportFullPortfolio);
    if (!run.Cancelled() && admin.UserDataIsValid() && !options.Is(Switch::SkipPortfolioImport)
        && (wholePortfolio || flags.Is(AdminFlag::SyncPortfolio))) {
        const bool isComplete = co_await Macros::GetPortfolio().ImportAsync(run, wholePortfolio);
        // Without the artist's name, the import can't search for the user's assets, and finds only those whose IDs are
        // known. So keep the flag, and a later sync tries again.
        if (isComplete && wholePortfolio && !Macro_GetPortfolio::ArtistName().isEmpty())
            admin.Change([](AdminFields& f) { f.Flags.Set(AdminFlag::ImportFullPortfolio, false); });
    }
    if (!run.Cancelled() && !options.Is(Switch::SkipBriefSync) && flags.Is(AdminFlag::SyncBriefs))
        co_await SyncBriefsAsync(run);

    for (const BoardSource source : {BoardSource::Lumbre, BoardSource::Quarrin}) {
        const bool isOwnSite = source == BoardSource::Lumbre ? admin.DomainIsLUMBRE() : admin.DomainIsQUARRIN();
        if (!run.Cancelled() && !options.Is(Switch::SkipBoardImport) && flags.Is(AdminFlag::SyncBoards)
            && (isOwnSite || options.Is(Switch::EnableBoardsFromNonDomain)))
            co_await SyncBoardsAsync(run, source, false);
    }
}

} // namespace Velmora
