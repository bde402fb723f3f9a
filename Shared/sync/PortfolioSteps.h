#pragma once

#include "base/Clock.h"
#include "runtime/Util.h"
#include "sync/Macro_GetPortfolio.h"

namespace Velmora {

struct TermRefs;

/// The steps of Macro_GetPortfolio. They throw what goes wrong, and end early when they notice a cancellation. Map and
/// findings outlive them.
namespace Portfolio {

using Map = Macro_GetPortfolio::Map;
using Findings = Macro_GetPortfolio::Findings;

/// Keeps to the five requests a second that the image API allows: make it before a request, and wait after it.
class RateLimiter {
public:
    Task<> Wait(std::stop_token stop) const {
        return Delay(Util::MSToWaitForMaxRate(5, Clock::Current().MonotonicMs() - start_), std::move(stop));
    }

private:
    qint64 start_ = Clock::Current().MonotonicMs();
};

/// Tells the history how many photos or videos a step has so far.
void LogAssetCount(const QString& action, bool videos, const QString& count);

/// Asks the image API about the map's IDs, under the agency's key and, for its accounts, the second brand's.
Task<> FetchQRNAssetsForMasterIDMap(SyncRun run, Map* map, bool videos, bool onlyDiscovered);

/// Adds what is published under that name to the map. Gives how many the image API says there are.
Task<int> FetchAssetsForArtist(SyncRun run, Map* map, Findings* findings, bool videos, QString artist);

/// Finds out which assets are not on the site, and which are but can't be found by a search. It contains its failures.
Task<> SearchFilesSkippedByArtistFetch(SyncRun run, const Map* map, Findings* findings);

/// Makes or updates an asset for each entry that is on the account's site.
Task<> CreateOrUpdateAssets(SyncRun run, const Map* map, bool rewriteAll);

Task<> UpdateAllAssetPublishStates(SyncRun run, const Map* map);

/// Adds the keywords of a published asset. Terms that are known already stay as they are: the image API says less about
/// them than the vocabulary did.
void AddKeywords(TermRefs& terms, const QRN_Asset& published);

} // namespace Portfolio

} // namespace Velmora
