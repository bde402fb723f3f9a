#pragma once

#include "operations/Macro.h"
#include "settings/AdminFlags.h"
#include "sync/SyncRun.h"

#include <QStringList>

namespace Velmora {

/// Synchronizes the catalogue with the agency. The user starts a sync with a button. It also starts after each sign-in,
/// if the user has chosen that.
///
/// A sync runs these steps in this order. Flags of the account (AdminFlag) and options (Switch) turn some steps off:
///
/// 1. Preparation: for example, get the account's data if they are missing.
/// 2. Portal: get the list of batches, send unsent edits, then get the assets and reviews of the batches that have
///    changed.
/// 3. Merge assets that the catalogue has twice.
/// 4. Import the data of version 2 of the program.
/// 5. Other services: import the published portfolio, then get briefs and boards.
///
/// If a service doesn't answer, the sync continues with the next step. The history lists the result of each step.
///
/// To import the whole portfolio, set the flags FullSyncRequested and ImportFullPortfolio before the start. To import
/// the data of version 2, set the flag AllowV2Import.
class Macro_Sync final : public Macro {
public:
    /// Runs all steps, and finishes when they have finished or failed. Does nothing while another sync is running.
    Task<> StartAsync();

    /// The first failure of the latest sync, as the history shows it. Empty if nothing failed.
    const QString& FirstFailure() const { return firstFailure_; }

private:
    /// `flags` are the account's flags as they were when the sync started.
    Task<> RunStepsAsync(SyncRun run, AdminFlags flags);
    static Task<> RunPreparationStepsAsync(SyncRun run, AdminFlags flags);
    /// Returns true if the sync has read all changes in the portal's list of batches, even if a later request has
    /// failed. The next sync may then skip the old part of this list.
    static Task<bool> RunPortalStepsAsync(SyncRun run, AdminFlags flags);
    static Task<> ImportBriefsBoardsAndPortfolioAsync(SyncRun run, AdminFlags flags);

    /// The texts of the alert that the user sees after the sync.
    QStringList messages_;
    QString firstFailure_;
};

} // namespace Velmora
