#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

class Asset;

/// True if the asset has edits that the portal lacks and would accept.
bool NeedsPush(const Asset& asset);

/// Returns all assets for which NeedsPush is true, in the catalogue's order.
Task<QList<QUuid>> FindAssetsToPushAsync();

/// Sends the user's unsent edits of fields and keywords to the portal, for all assets for which NeedsPush is true.
/// Macro_Sync calls this before it gets the changes from the portal. If the portal refuses an asset's edits, the next
/// sync sends them again. Returns true if all edits were sent.
Task<bool> SendAssetsAsync(SyncRun run);

} // namespace Velmora
