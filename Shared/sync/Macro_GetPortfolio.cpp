/*
 * Runs one import at a time around a single shared map of master IDs. ImportAsync creates the map
 * and passes it to RunImportStepsAsync, where the fetch steps fill it and the catalogue steps then
 * read it. Slow work on the map runs on the thread pool, and each such task is awaited before the
 * next step touches the map. Only when the steps report completion does the map become
 * lastImportMap_ and the import date move forward. Findings are collected in findings_ along the
 * way.
 */
#include "sync/Macro_GetPortfolio.h"

#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/VL.h"
#include "services/QRNW.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "sync/PortfolioSteps.h"

#include <QRegularExpression>
#include <QThreadPool>

namespace Velmora {

using namespace Portfolio;

namespace {

/// Creates a map that is deleted on a background thread. A full map contains millions of strings, and deleting them on
/// the main thread would block the program.
std::shared_ptr<Map> CreateMap() {
    // The deleter runs when the last owner lets go, for example when the next import resets
    // lastImportMap_. It only queues the deletion, so the thread that drops the pointer continues
    // at once.
    return {new Map, [](Map* publishedAssets) {
                QThreadPool::globalInstance()->start([publishedAssets] { delete publishedAssets; });
            }};
}

bool IsVideo(AssetType type) {
    return Asset::MediaTypeFromType(type) == MediaType::Video;
}

void AddPublishedIDs(Map& publishedAssets, const RecordTable<AssetFields>& assets) {
    assets.ForEach([&](const auto& asset) {
        // The map is keyed by master ID, so assets without one can't take part. Inactive and
        // deleted assets are left out too. The Was flags record the sites stored by earlier
        // imports.
        if (!asset->MasterID.isEmpty() && asset->Status == AssetStatus::Active && !asset->Has(AssetFlag::IsDeleted))
            publishedAssets.TryAddID(IsVideo(asset->Type), {.MasterID = asset->MasterID,
                                                            .WasValid = asset->Has(AssetFlag::PublishedValid),
                                                            .WasOnLUMBRE = asset->Has(AssetFlag::PublishedLUMBRE),
                                                            .WasOnQUARRIN = asset->Has(AssetFlag::PublishedQUARRIN),
                                                            .OnKRT = !asset->KRTID.isEmpty()});
    });
}

void AddSoldIDs(Map& publishedAssets, const RecordTable<SaleFields>& sales) {
    sales.ForEach([&](const auto& sale) {
        // A sale knows nothing about the sites, so the Was flags keep their default values.
        if (!sale->AssetMasterID.isEmpty() && !sale->IsDACS())
            publishedAssets.TryAddID(IsVideo(sale->AssetType), {.MasterID = sale->AssetMasterID, .OnKRT = true});
    });
}

void ReportSize(AppEvent event, const Map& publishedAssets) {
    if (Dbs::Options().Is(Switch::DetailedFetchPortfolioLogging))
        VL::ReportAppEvent(event, nullptr,
                           QStringLiteral("Map %1, assets %2").arg(publishedAssets.Count()).arg(Dbs::Assets().Count()));
}

/// Adds the master IDs (the agency's IDs) of the published assets in the catalogue to `publishedAssets`. If a Quarrin
/// account has no such assets, adds those that it has sold and returns true.
Task<bool> AddKnownIDs(std::shared_ptr<Map> publishedAssets) {
    // The capture calls Values() before the work goes to the pool, so the lambda itself doesn't
    // access Dbs. It also shares ownership of the map, which therefore exists as long as the pool
    // uses it.
    co_await OnPool([publishedAssets, assets = Dbs::Assets().Values()] { AddPublishedIDs(*publishedAssets, assets); });
    ReportSize(AppEvent::PortfolioMapFilled, *publishedAssets);
    // Sales are a substitute, not an addition: a single published asset in the map is enough to
    // leave them out. The result also tells RunImportStepsAsync that the media types are
    // uncertain.
    const bool cameFromSales = Dbs::Admin().DomainIsQUARRIN() && publishedAssets->Count() == 0;
    if (cameFromSales)
        co_await OnPool([publishedAssets, sales = Dbs::Sales().Values()] { AddSoldIDs(*publishedAssets, sales); });
    ReportSize(AppEvent::PortfolioMapCompleted, *publishedAssets);
    co_return cameFromSales;
}

void LogCounts(const QString& site, int images, int videos) {
    LogSyncResult(Env::rsc(Phrase::PortfolioSizeAccordingTo, site),
                  Env::rsc(Phrase::PhotoAndVideoCounts, images, videos));
}

Task<> SearchForArtist(SyncRun run, Map* publishedAssets, Findings* findings) {
    // Must come before ArtistName(), which for a Quarrin account reads the name from the admin
    // data. Otherwise a first import would find the name empty and skip the search.
    publishedAssets->UpdateQRNArtistNamesToAdmin();
    Admin& admin = Dbs::Admin();
    const QString artist = Macro_GetPortfolio::ArtistName();
    if (artist.isEmpty())
        co_return;
    const int images = co_await FetchAssetsForArtist(run, publishedAssets, findings, false, artist);
    const int videos = co_await FetchAssetsForArtist(run, publishedAssets, findings, true, artist);
    // The counts of a cancelled search may be incomplete, so the stored ones are kept.
    if (run.Cancelled())
        co_return;
    admin.SetOfficialPortfolioCount(images, false);
    admin.SetOfficialPortfolioCount(videos, true);
    LogCounts(admin.DomainUrl(), images, videos);
}

/// Reads how many assets the Quarrin site lists for a contributor who works exclusively for Lumbre. Quarrin sells their
/// work too.
Task<> CountOnAgencySite(SyncRun run) {
    const QString artist = Dbs::Admin().GetMainQuarrinArtistName();
    if (!Dbs::Admin().Data().Roles.UserIsExclusiveToLumbre() || artist.isEmpty())
        co_return;
    const int images = co_await Macro_GetPortfolio::GetQuarrinPortfolioCountAsync(artist, false, run.Token);
    const int videos = co_await Macro_GetPortfolio::GetQuarrinPortfolioCountAsync(artist, true, run.Token);
    // A count of -1 for an unreadable page is stored as well, so code that reads these fields has
    // to expect it.
    Dbs::Admin().Change([&](AdminFields& f) {
        f.PortfolioCountQuarrin0 = images;
        f.PortfolioCountQuarrin1 = videos;
    });
    const QString& site = Deployment::Current().pages.Quarrin;
    // One unreadable count is enough to log the failure, and the other count is then not logged.
    if (images < 0 || videos < 0)
        StepEntry(Env::rsc(Phrase::PortfolioSizeAccordingTo, site)).LogFailure(Env::rsc(Phrase::AnswerUnreadable));
    else
        LogCounts(site, images, videos);
}

Task<> LogIDs(QStringList ids, Phrase singular, Phrase plural) {
    if (ids.isEmpty())
        co_return;
    // The lambda sorts its own copy, which is why it is mutable. The caller's findings keep their
    // order.
    const QString list = co_await OnPool([ids]() mutable {
        ids.sort();
        return ids.join(Literals::ListSeparator);
    });
    LogSyncResult(Env::rsc(ids.size() == 1 ? singular : plural, ids.size()).append(Literals::LabelColon), list);
}

} // namespace

bool Macro_GetPortfolio::ImportNeeded() {
    // With no batches at all, none_of returns true, so an empty catalogue needs the import.
    return std::none_of(Dbs::Batches().begin(), Dbs::Batches().end(),
                        [](const auto& batch) { return batch->IsPortfolio() && batch->Data().Note.isEmpty(); });
}

QString Macro_GetPortfolio::ArtistName() {
    const Admin& admin = Dbs::Admin();
    return admin.DomainIsLUMBRE() ? admin.Data().LumbreUserName : admin.GetMainQuarrinArtistName();
}

Task<bool> Macro_GetPortfolio::ImportAsync(SyncRun run, bool includeUnchanged) {
    if (Running() || !TestAndReportExecIsAllowed())
        co_return false;
    // Nothing is awaited between the check of Running() and this line, so no other coroutine on
    // this thread can start a second import in between.
    const Run running(*this);
    // Reset the results first. If this import fails, callers then get null instead of the map of
    // an older import.
    lastImportMap_ = nullptr;
    // Read this date before the end of the import overwrites it.
    previousImportAt_ = Dbs::Admin().Data().PortfolioImportedOn;
    findings_ = {};
    run.ShowAction(Env::rsc(Phrase::ImportingPortfolio));
    StepEntry entry(Phrase::ImportingPortfolioStep);
    try {
        const auto publishedAssets = CreateMap();
        if (co_await RunImportStepsAsync(run, includeUnchanged, publishedAssets)) {
            // Discard the details before publishing the map, so that nobody reads it through
            // LastImportMap() while the pool is still changing it.
            co_await OnPool([publishedAssets] { publishedAssets->DiscardAssetDetailsToSaveMemory(); });
            lastImportMap_ = publishedAssets;
            Dbs::Admin().Change([](AdminFields& f) { f.PortfolioImportedOn = DateTime::UtcNow(); });
        }
        // A cancellation is the user's wish and not a failure, so it is logged as a success with
        // its own text.
        entry.LogSuccess(Env::rsc(run.Cancelled() ? Phrase::Canceled : Phrase::OK));
        co_return !run.Cancelled();
    } catch (const TaskCancelled&) {
        entry.LogSuccess(Env::rsc(Phrase::Canceled));
        throw;
    } catch (...) {
        // Other exceptions end here, so the caller can go on with its next step. lastImportMap_
        // stays null.
        run.ShowFailure();
        co_return entry.LogFailure(AppEvent::PortfolioImportFailed);
    }
}

Task<bool> Macro_GetPortfolio::RunImportStepsAsync(SyncRun run, bool includeUnchanged,
                                                   std::shared_ptr<Map> publishedAssets) {
    const bool cameFromSales = co_await AddKnownIDs(publishedAssets);
    // The steps get a plain pointer. The shared pointer in this coroutine's frame keeps the map
    // alive while they are suspended.
    co_await FetchQRNAssetsForMasterIDMap(run, publishedAssets.get(), false, false);
    // Some royalty statements don't say whether a photo or a video was sold, and the program then assumes a photo. So
    // if the request above hasn't found an asset among the photos, look for it among the videos.
    if (cameFromSales)
        co_await OnPool([publishedAssets] { publishedAssets->ReclassifyUnfoundImagesAsVideos(); });
    // Videos come after the reclassification, so that this request includes the IDs that have just
    // been moved.
    co_await FetchQRNAssetsForMasterIDMap(run, publishedAssets.get(), true, false);
    if (run.Cancelled())
        co_return false;
    // Needs the answers to the requests above, because they supply the artist's name for a Quarrin
    // account.
    co_await SearchForArtist(run, publishedAssets.get(), &findings_);
    for (const bool videos : {false, true})
        co_await FetchQRNAssetsForMasterIDMap(run, publishedAssets.get(), videos, true);

    co_await CreateOrUpdateAssets(run, publishedAssets.get(), includeUnchanged);
    if (run.Cancelled())
        co_return false;
    // An unreadable page gives -1 instead of an exception, so it doesn't stop the import.
    co_await CountOnAgencySite(run);
    // Runs after CreateOrUpdateAssets, so that new assets are in the catalogue by now.
    co_await UpdateAllAssetPublishStates(run, publishedAssets.get());
    if (run.Cancelled())
        co_return false;

    if (!Dbs::Options().Is(Switch::SkipReportMissingInSearchIndex)) {
        co_await SearchFilesSkippedByArtistFetch(run, publishedAssets.get(), &findings_);
        co_await LogIDs(findings_.NotOnWebsiteIDs, Phrase::AssetNotOnWebsite, Phrase::AssetsNotOnWebsite);
        co_await LogIDs(findings_.MissingInSearchIndexIDs, Phrase::AssetNotInSearchIndex,
                        Phrase::AssetsNotInSearchIndex);
    }
    if (findings_.LumbreCollectionCount > 0)
        VL::ReportAppEvent(AppEvent::SecondBrandCollectionCount, nullptr,
                           Dbs::Admin().QuarrinArtistNamesAsString() + ": "
                               + QString::number(findings_.LumbreCollectionCount));
    co_return true;
}

Task<int> Macro_GetPortfolio::GetQuarrinPortfolioCountAsync(QString artist, bool videos, std::stop_token stop) {
    // For data-result-count="1,234" the first group captures 1,234 without the quotes. The pattern
    // is static, so it is built only once.
    static const QRegularExpression pattern(QStringLiteral(R"re(data-result-count="([^"]*)")re"));
    // Declared outside the try block so that the handler can report the text that couldn't be
    // read. It is empty if the request itself failed.
    QString page;
    try {
        page = QString::fromUtf8(co_await QRNWCmd::GetPortfolioAsync(artist, 1, videos, stop));
        const int count = Util::Extract1000SeparatedNumber(pattern.match(page).captured(1));
        // Zero is a valid count. Throwing here sends a page without a number through the same
        // handler as a failed request.
        if (count < 0)
            throw Exception("The portfolio page has no count.");
        co_return count;
    } catch (const TaskCancelled&) {
        // Passed on, so that -1 doesn't also stand for a cancellation.
        throw;
    } catch (...) {
        VL::ReportAppEvent(AppEvent::PortfolioCountUnreadable, std::current_exception(), page);
        co_return -1;
    }
}

} // namespace Velmora
