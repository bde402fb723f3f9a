#pragma once

#include "operations/Macro.h"
#include "services/QRN_AssetMasterIDToQRNMap.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Brings what the user has published into the catalogue: the assets that the catalogue or the sales know, and those
/// that the image API finds under the user's artist name. The catalogue changes only after all of it was fetched.
class Macro_GetPortfolio final : public Macro {
public:
    using Map = QRN_AssetMasterIDToQRNMap;

    /// What the artist search and the check of the search index noticed in the latest run.
    struct Findings {
        /// Assets of the catalogue that the search gave more than once.
        std::vector<QUuid> RepeatedAssets;
        QStringList MissingInSearchIndexIDs;
        QStringList NotOnWebsiteIDs;
        /// Assets of a namesake at the second brand.
        int LumbreCollectionCount = 0;
    };

    /// The catalogue has no portfolio batch yet.
    static bool ImportNeeded();

    /// The name that the user's work is sold under. Empty as long as neither an asset nor a sale has told it: only what
    /// these name can be imported then.
    static QString ArtistName();

    /// Whether it got to its end. With `rewriteAll` it stores every asset again, changed or not. A cancellation that
    /// ends a request or a wait is thrown on; other failures are reported and logged.
    Task<bool> ImportAsync(SyncRun run, bool rewriteAll);

    /// Of the latest run, once that has come to its end, and without the answers of the image API. Else null.
    const std::shared_ptr<const Map>& LastImportMap() const { return lastImportMap_; }

    /// When the import before the latest one ended, in UTC.
    const std::optional<DateTime>& PreviousImportAt() const { return previousImportAt_; }

    const Findings& LastFindings() const { return findings_; }

    /// How many photos or videos the agency's web site lists for the artist. -1 when that can't be read.
    static Task<int> GetQuarrinPortfolioCountAsync(QString artist, bool videos, std::stop_token stop);

private:
    /// False when it stopped early.
    Task<bool> ImportStepsAsync(SyncRun run, bool rewriteAll, std::shared_ptr<Map> map);

    std::shared_ptr<const Map> lastImportMap_;
    std::optional<DateTime> previousImportAt_;
    Findings findings_;
};

} // namespace Velmora
