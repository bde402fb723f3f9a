#pragma once

#include "operations/Macro.h"
#include "submission/Batch.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Imports the catalogue of version 2 of the program, once for each account. Macro_Sync runs it as one of its steps.
class Macro_ImportV2Data final : public Macro {
public:
    static bool CanBeImported();

    /// Imports the releases and then the assets. Returns the text of the alert that the user sees after the sync. If
    /// the import fails or is cancelled, the text is empty, and the next sync starts the import again.
    Task<QString> ImportAsync(SyncRun run);

    /// Returns the batch for imported assets of this type, and creates it if there is none. Pass true as `withFiles`
    /// for assets that can still be uploaded. All others get a closed batch, from which nothing can be uploaded.
    static std::shared_ptr<Batch> GetImportBatch(BatchType type, bool withFiles);
};

} // namespace Velmora
