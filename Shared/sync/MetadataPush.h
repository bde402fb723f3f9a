#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

class Asset;

/// Whether the asset was edited since the portal last heard of it, and the portal would take the edit.
bool NeedsPush(const Asset& asset);

/// The assets of the catalogue that wait for it, in its order.
Task<QList<QUuid>> FindAssetsToPushAsync();

/// Sends the fields and keywords of those assets. One that fails stays marked, for the next sync.
Task<bool> SendAssetsAsync(SyncRun run);

} // namespace Velmora
