#pragma once

#include "base/Clock.h"
#include "runtime/Util.h"
#include "sync/Macro_GetPortfolio.h"

namespace Velmora {

struct TermRefs;

/// The steps of Macro_GetPortfolio. They throw if they fail, and stop early after a cancellation. `publishedAssets` and
/// `findings` must exist until a step has finished.
namespace Portfolio {

using Map = Macro_GetPortfolio::Map;
using Findings = Macro_GetPortfolio::Findings;

/// Limits the requests to five a second, as the image API demands. Create a RateLimiter before each request, and await
/// Wait() after it.
class RateLimiter {
public:
    Task<> Wait(std::stop_token stop) const {
        return Delay(Util::MSToWaitForMaxRate(5, Clock::Current().MonotonicMs() - start_), std::move(stop));
    }

private:
    qint64 start_ = Clock::Current().MonotonicMs();
};

/// Adds to the history how many photos or videos a step has found so far.
void LogAssetCount(const QString& action, bool videos, const QString& count);

/// Looks up the map's master IDs in the image API. With `onlyDiscovered`, looks up only those that the search by artist
/// name has added. For an account of the site Lumbre, it looks up each ID twice, with the API keys of both sites: with
/// each key, the API returns the data of one site.
Task<> FetchQRNAssetsForMasterIDMap(SyncRun run, Map* publishedAssets, bool videos, bool onlyDiscovered);

/// Searches for published assets by the name of their artist, and adds their master IDs to the map. Returns how many
/// there are according to the image API.
Task<int> FetchAssetsForArtist(SyncRun run, Map* publishedAssets, Findings* findings, bool videos, QString artist);

/// Lists in `findings` which assets the account's site doesn't sell, and which it sells although customers can't find
/// them with a search. Logs a failed request instead of throwing.
Task<> SearchFilesSkippedByArtistFetch(SyncRun run, const Map* publishedAssets, Findings* findings);

/// Adds the published assets of the map to the catalogue, or updates them there. Skips assets that the account's site
/// doesn't sell.
Task<> CreateOrUpdateAssets(SyncRun run, const Map* publishedAssets, bool includeUnchanged);

/// Stores on which sites each asset is published.
Task<> UpdateAllAssetPublishStates(SyncRun run, const Map* publishedAssets);

/// Adds the keywords of a published asset to `terms`. Terms that are already stored don't change, since the vocabulary
/// knows more about them than the image API.
void AddKeywords(TermRefs& terms, const QRN_Asset& published);

} // namespace Portfolio

} // namespace Velmora
