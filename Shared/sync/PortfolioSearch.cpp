/*
 * Asks the image API's search which assets belong to an artist, and checks which known assets that
 * search leaves out. FetchAssetsForArtist reads the hits page by page, and ArtistSearch adds their
 * IDs to the shared map of published assets. SearchFilesSkippedByArtistFetch then goes through
 * that map, so it has to run after the artist searches: it looks up by ID the entries on the
 * website that no artist search has marked. What both steps notice on the way is gathered in the
 * caller's Findings, which must outlive the tasks, as must the map.
 */
#include "backend/APIExceptions.h"
#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/VL.h"
#include "services/QRN.h"
#include "services/QRNCmd.h"
#include "services/ServiceProtocol.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/PortfolioSteps.h"

namespace Velmora::Portfolio {

namespace Images = ServiceProtocol::Images;

namespace {

constexpr int IDsPerSearch = 50;

// The returned pointers refer to assets inside `answer`, so keep the answer alive while using
// them. An answer without the list for the requested kind counts as unreadable and throws, whereas
// an empty list is a valid result with no hits.
std::vector<const QRN_Asset*> GetHits(const QRN_Assets& answer, bool videos) {
    auto hits = answer.assets(videos);
    if (!hits)
        throw APIParseException(nullptr);
    return std::move(*hits);
}

/// Processes the hits of the search for one artist's photos or videos.
struct ArtistSearch {
    Map* publishedAssets;
    Findings* findings;
    bool videos;
    QString artist;
    int page = 1;
    int totalCount = 0;
    int foundCount = 0;
    // Belongs to one artist and one kind, so an asset that two artists' searches return doesn't
    // count as repeated.
    QSet<QString> seenIDs = {};

    void AddHit(const QRN_Asset& hit) {
        const bool atQuarrin = Dbs::Admin().DomainIsQUARRIN();
        if (atQuarrin && Asset::QuarrinCollectionIndicatesLumbreUser(hit.collection_code)) {
            // Each such hit is counted and left out of the map, but only the first one is reported
            // if the count started at 0, to keep the log short.
            if (++findings->LumbreCollectionCount == 1)
                VL::ReportAppEvent(AppEvent::SecondBrandCollectionFound, nullptr,
                                   QStringLiteral("Artist %1: %2").arg(artist, hit.AsJson()));
            return;
        }
        if (hit.id.isEmpty())
            return;
        const auto asset = Dbs::Assets().GetForMasterID(hit.id);
        publishedAssets->TryAddID(videos, {.MasterID = hit.id, .DiscoveredByArtistSearch = true});
        ++foundCount;
        auto& thumbs = Macros::DownloadAssetThumbs();
        // Supply the URL before the replacement is requested below, so that it is already there
        // for the new download.
        thumbs.SupplyNonWatermarkedUrl(hit.id, hit.NonWatermarkedThumbUrl(videos));
        if (asset && !asset->HasThumbWithoutWatermark() && Dbs::Options().Is(Switch::RefetchThumbsWithoutWatermark))
            thumbs.RequestReplacement(asset->ID());
        // Test before the insert below, or every stored asset would look repeated. If an ID comes
        // on pages 1 and 2, `foundCount` grows by 2, `seenIDs` by 1, and RepeatedAssets gets one
        // entry.
        if (asset && seenIDs.contains(hit.id))
            findings->RepeatedAssets.push_back(asset->ID());
        seenIDs.insert(hit.id);
        if (Dbs::Options().Is(Switch::DetailedFetchPortfolioLogging))
            VL::ReportAppEvent(
                AppEvent::PortfolioAssetFound, nullptr,
                Util::SafeFormat("Artist {0}, videos {1}, total {2}, page {3}, found {4}, at Quarrin {5}, known {6}, "
                                 "of Lumbre {7}, ID {8}, map {9}, seen {10}",
                                 {artist, int(videos), totalCount, page, foundCount, int(atQuarrin),
                                  int(asset != nullptr), findings->LumbreCollectionCount, hit.id,
                                  publishedAssets->Count(), seenIDs.size()}));
    }
};

QString FormatLookUpAction(qsizetype count) {
    return Env::rsc(count == 1 ? Phrase::LookingUpAsset : Phrase::LookingUpAssets, count).append(Literals::Ellipsis);
}

// `ids` is this task's own copy. Each hit is removed from it, so what remains are the IDs that the
// search doesn't know: of 50 IDs with 48 found, 2 are added to the findings. Both video kinds are
// read from the answer's list of videos.
Task<> SearchFileSkippedByArtistFetch(SyncRun run, Findings* findings, QStringList ids, QString kind) {
    const RateLimiter rateLimiter;
    StepEntry entry(FormatLookUpAction(ids.size()));
    const QRN_Assets answer = co_await QRNCmd::ParseAssetsFromAnswerAsync(
        co_await QRNCmd::GetSearchIDsAsync(QRNKey::AccountSite, kind, ids, run.Token));
    for (const QRN_Asset* hit : GetHits(answer, kind != Images::ImageKind))
        ids.removeAll(hit->id);
    findings->MissingInSearchIndexIDs << ids;
    entry.LogSuccess();
    co_await rateLimiter.Wait(run.Token);
}

} // namespace

// Returns the total that the service reported last, not the number of hits processed, so the two
// can differ. The result is 0 if the run was cancelled before the first page.
Task<int> FetchAssetsForArtist(SyncRun run, Map* publishedAssets, Findings* findings, bool videos, QString artist) {
    ArtistSearch search{publishedAssets, findings, videos, artist};
    const QString action =
        Env::rsc(Phrase::SearchingForYourAssetsOn,
                 QRN::QRNKeyStr(Dbs::Admin().DomainIsQUARRIN() ? QRNKey::Agency : QRNKey::SecondBrand));
    try {
        for (; !run.Cancelled(); ++search.page) {
            const RateLimiter rateLimiter;
            const QRN_Assets answer = co_await QRNCmd::ParseAssetsFromAnswerAsync(
                co_await QRNCmd::GetArtistsAsync(QRNKey::AccountSite, artist, videos, QRNCmd::FieldsArtist, search.page,
                                                 Refs::Languages().DefaultLanguage(), run.Token));
            search.totalCount = answer.result_count;
            for (const QRN_Asset* hit : GetHits(answer, videos))
                search.AddHit(*hit);
            run.ShowAction(action);
            LogAssetCount(action, videos, QString::number(search.foundCount));
            if (!run.Cancelled())
                co_await rateLimiter.Wait(run.Token);
            // Pages count from 1. If a page held 100 hits and the total were 250, the loop would
            // end after page 3, since 300 >= 250. A total of 0 ends it after the first page.
            if (search.page >= Images::LastPublicPage || search.page * Images::PageSize >= search.totalCount)
                break;
        }
    } catch (const TaskCancelled&) {
        // A cancelled search isn't reported as a failure, but the caller still gets the exception.
        throw;
    } catch (...) {
        VL::ReportAppEvent(AppEvent::ArtistSearchFailed, std::current_exception());
        throw;
    }
    co_return search.totalCount;
}

// Failures are logged and not thrown. The first one also ends the remaining lookups, so
// MissingInSearchIndexIDs may then be incomplete.
Task<> SearchFilesSkippedByArtistFetch(SyncRun run, const Map* publishedAssets, Findings* findings) {
    QStringList images, videos, editorialVideos;
    TimeSlice timeSlice;
    for (const bool isVideo : {false, true})
        for (const auto& entry : publishedAssets->Entries(isVideo)) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            if (!entry.IsOnWebsite()) {
                findings->NotOnWebsiteIDs << entry.MasterID;
            } else if (!entry.ConfirmedByArtistSearch && !entry.DiscoveredByArtistSearch) {
                // The search takes one kind per request, so the IDs are sorted by kind. A video
                // that the catalogue doesn't have is looked up as a creative one.
                const auto asset = Dbs::Assets().GetForMasterID(entry.MasterID);
                (!isVideo ? images : asset && asset->IsEditorial() ? editorialVideos : videos) << entry.MasterID;
            }
        }

    StepEntry stepEntry(FormatLookUpAction(images.size() + videos.size() + editorialVideos.size()));
    const std::pair<QStringList, QString> searches[] = {{images, Images::ImageKind},
                                                        {videos, Images::CreativeVideoKind},
                                                        {editorialVideos, Images::EditorialVideoKind}};
    try {
        for (const auto& [ids, kind] : searches)
            for (const QStringList& group : Util::SplitInGroups(ids, IDsPerSearch))
                co_await SearchFileSkippedByArtistFetch(run, findings, group, kind);
    } catch (...) {
        stepEntry.LogFailure(AppEvent::SearchIndexCheckFailed);
    }
}

} // namespace Velmora::Portfolio
