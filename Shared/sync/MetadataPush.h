#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

class Asset;

/// Whether it was edited since the portal last heard of it, and the portal would take the edit.
bool WaitsForPush(const Asset& asset);

/// The assets of the catalogue that do, in its order.
Task<QList<QUuid>> FindAssetsToPushAsync();

/// Sends their fields and keywords. One that fails stays marked, for the next sync.
Task<bool> SendAssetsAsync(SyncRun run);

} // namespace Velmora
