#pragma once

#include "agency/Board.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Gets the user's boards from one of the agency's sites. A board is a collection of assets. Stores the boards that are
/// new or have changed, with the IDs of their assets. With `forceAll` it stores every board. It never removes a board.
///
/// Returns true if all boards have been stored. Also returns true if the account has no sign-in details for the site,
/// since there is nothing to get then.
Task<bool> SyncBoardsAsync(SyncRun run, BoardSource source, bool forceAll);

} // namespace Velmora
