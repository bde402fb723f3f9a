#pragma once

#include "base/Clock.h"
#include "runtime/Util.h"
#include "sync/Macro_GetPortfolio.h"

namespace Velmora {

struct TermRefs;

/// The steps of Macro_GetPortfolio. They throw if they fail, and stop early after a cancellation. The caller must keep
/// the objects behind their pointer parameters until a step has finished.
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

/// Gets details of the photos or videos in `publishedAssets` from the image API, and stores them there. With
/// `onlyDiscovered`, does this only for assets that the search by artist name has added. For an account of the site
/// Lumbre, requests each asset twice, with the API keys of both sites, since each key gives access to the data of one
/// site.
Task<> FetchQRNAssetsForMasterIDMap(SyncRun run, Map* publishedAssets, bool videos, bool onlyDiscovered);

/// Searches for published assets by the name of their artist, and adds their master IDs (the agency's IDs) to
/// `publishedAssets`. Returns how many there are according to the image API.
Task<int> FetchAssetsForArtist(SyncRun run, Map* publishedAssets, Findings* findings, bool videos, QString artist);

/// Adds two lists to `findings`: the published assets that the account's site doesn't sell, and those that it sells,
/// but that neither FetchAssetsForArtist nor a search for their IDs has found. Customers can't find these either. Logs
/// a failed request instead of throwing.
Task<> SearchFilesSkippedByArtistFetch(SyncRun run, const Map* publishedAssets, Findings* findings);

/// Adds these published assets to the catalogue, or updates them there. Skips assets that the account's site doesn't
/// sell.
Task<> CreateOrUpdateAssets(SyncRun run, const Map* publishedAssets, bool includeUnchanged);

/// Stores on which sites each asset is published.
Task<> UpdateAllAssetPublishStates(SyncRun run, const Map* publishedAssets);

/// Adds the keywords of a published asset to `terms`. Keywords that the catalogue doesn't know are added there, too.
void AddKeywords(TermRefs& terms, const QRN_Asset& published);

} // namespace Portfolio

} // namespace Velmora
