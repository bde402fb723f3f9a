#pragma once

#include "operations/Macro.h"
#include "services/QRN_AssetMasterIDToQRNMap.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Imports the user's published assets from the agency's image API. Macro_Sync runs it after the portal steps.
///
/// An import has these steps (see PortfolioSteps.h):
///
/// 1. Collect the master IDs (the agency's IDs) of all published assets in the catalogue. If an account of the site
///    Quarrin has none, collect the IDs of the assets that it has sold.
/// 2. Look up these IDs in the image API. Its answers also contain the name under which the user's work is sold.
/// 3. Search for further assets by that name.
/// 4. Create or update the assets in the catalogue, and store on which sites each one is published.
/// 5. Look for assets that customers can't find, and list them in the history.
///
/// The catalogue changes only in step 4, so a failed request before that changes no asset.
class Macro_GetPortfolio final : public Macro {
public:
    using Map = QRN_AssetMasterIDToQRNMap;

    /// Unusual assets that the latest import has noticed.
    struct Findings {
        /// Assets of the catalogue that the search by artist name returned more than once.
        std::vector<QUuid> RepeatedAssets;
        /// Master IDs of assets that are on sale, but missing from the search index of the image API.
        QStringList MissingInSearchIndexIDs;
        /// Master IDs of assets that the account's site doesn't sell.
        QStringList NotOnWebsiteIDs;
        /// How many of the found assets belong to somebody else: an artist with the same name, who sells through the
        /// site Lumbre.
        int LumbreCollectionCount = 0;
    };

    /// True until an import has created a batch for the published assets. Batches with a note don't count: they come
    /// from another import, that of the data of version 2 of the program.
    static bool ImportNeeded();

    /// Returns the name under which the user's work is sold. For a Quarrin account it is empty until the image API has
    /// returned an asset of the user. Until then, an import finds only assets whose IDs are known.
    static QString ArtistName();

    /// Runs the import. With `includeUnchanged`, it also updates assets that have not changed. Returns false if the
    /// import failed. After a cancellation, it returns false or throws TaskCancelled.
    Task<bool> ImportAsync(SyncRun run, bool includeUnchanged);

    /// The published assets that the latest import has dealt with, by master ID. Their details from the image API are
    /// deleted to save memory. Null if that import didn't finish.
    const std::shared_ptr<const Map>& LastImportMap() const { return lastImportMap_; }

    /// When the import before the latest one finished, in UTC.
    const std::optional<DateTime>& PreviousImportAt() const { return previousImportAt_; }

    const Findings& LastFindings() const { return findings_; }

    /// Returns how many photos or videos the agency's web site lists for the artist, or -1 if the page can't be read.
    static Task<int> GetQuarrinPortfolioCountAsync(QString artist, bool videos, std::stop_token stop);

private:
    /// Returns false if the import was cancelled.
    Task<bool> RunImportStepsAsync(SyncRun run, bool includeUnchanged, std::shared_ptr<Map> publishedAssets);

    std::shared_ptr<const Map> lastImportMap_;
    std::optional<DateTime> previousImportAt_;
    Findings findings_;
};

} // namespace Velmora
