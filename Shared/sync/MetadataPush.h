#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

class Asset;

/// True if the asset has edits that the portal lacks and would accept.
bool NeedsPush(const Asset& asset);

/// Returns all assets for which NeedsPush is true, in the catalogue's order.
Task<QList<QUuid>> FindAssetsToPushAsync();

/// Sends the edited fields and keywords of these assets to the portal. Macro_Sync calls this before it gets the
/// contributions. If the portal refuses an asset's edits, the next sync sends them again.
Task<bool> SendAssetsAsync(SyncRun run);

} // namespace Velmora
