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
    /// `asked` holds the account's flags as they were at the start.
    Task<> RunStepsAsync(SyncRun run, AdminFlags asked);
    static Task<> PrepareCatalogueAsync(SyncRun run, AdminFlags asked);
    /// Whether the list of batches was read whole.
    static Task<bool> PortalStepsAsync(SyncRun run, AdminFlags asked);
    static Task<> ServiceStepsAsync(SyncRun run, AdminFlags asked);

    /// For the user, once the run is over.
    QStringList messages_;
    QString firstFailure_;
};

} // namespace Velmora
