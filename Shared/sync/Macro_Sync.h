#pragma once

#include "operations/Macro.h"
#include "settings/AdminFlags.h"
#include "sync/SyncRun.h"

#include <QStringList>

namespace Velmora {

/// Brings the catalogue level with the agency, step by step (see SyncRun). The account's flags say which steps run: for
/// the whole portfolio set FullSyncRequested and ImportFullPortfolio, for the older layout AllowV2Import, and start it.
///
/// Every step leaves an entry of the type Download in the history, and the time of its last success in the account.
class Macro_Sync final : public Macro {
public:
    /// Ends with the run, however that went. Returns at once while another is under way.
    Task<> StartAsync();

    /// What went wrong first in the latest run, as the history tells it. Empty when nothing did.
    const QString& FirstFailure() const { return firstFailure_; }

private:
    /// `flags` are the account's flags as they were when the sync started.
    Task<> RunStepsAsync(SyncRun run, AdminFlags flags);
    static Task<> PrepareCatalogueAsync(SyncRun run, AdminFlags flags);
    /// Whether the list of batches was read whole.
    static Task<bool> RunPortalStepsAsync(SyncRun run, AdminFlags flags);
    static Task<> RunServiceStepsAsync(SyncRun run, AdminFlags flags);

    /// For the user, once the run is over.
    QStringList messages_;
    QString firstFailure_;
};

} // namespace Velmora
