#pragma once

#include "agency/Board.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Stores the user's new and changed boards of one site, with their assets; with `forceAll` every board. None is ever
/// removed. An account without a sign-in at that site has nothing to fetch, and that counts as done.
Task<bool> SyncBoardsAsync(SyncRun run, BoardSource source, bool forceAll);

} // namespace Velmora
