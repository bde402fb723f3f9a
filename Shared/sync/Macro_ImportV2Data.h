#pragma once

#include "operations/Macro.h"
#include "submission/Batch.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Takes over the catalogue of the program's second version, once. It runs as a step of the sync.
class Macro_ImportV2Data final : public Macro {
public:
    static bool CanBeImported();

    /// What to tell the user. Empty unless the import came to its end; the next sync begins it anew then.
    Task<QString> ImportAsync(SyncRun run);

    /// The local batch for old assets of that kind, made if need be. Those without files join the portfolio.
    static std::shared_ptr<Batch> GetImportBatch(BatchType type, bool withFiles);
};

} // namespace Velmora
