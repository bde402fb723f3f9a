/*
 * Compares the portal's totals with those of the previous fetch, and reads the whole list only if
 * they differ. ReadActivity collects all pages in UnmatchedEntries before it changes anything.
 * UpdateAssets then takes out the entries that belong to assets in the catalogue, and AddAsset
 * creates assets from the rest, unless a portfolio import is still due. GetAsync wraps this in the
 * history entry and the handling of failures.
 */
#include "sync/Macro_GetRecentActivity.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "portal/KRTUICmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/VL.h"
#include "services/QRNCmd.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/PortfolioSteps.h"

namespace Velmora {

namespace {

constexpr int PageSize = 100;

/// The entries of the portal's list of recently viewed assets. UpdateAssets removes each entry whose asset it finds in
/// the catalogue.
struct UnmatchedEntries {
    // A QMap, so the entries that remain are added in the order of their master IDs.
    QMap<QString, KRTUI_asset> byMasterID;
    // Leads from the Lumbre ID to the key of byMasterID, for catalogue assets that have no master
    // ID yet. UpdateAssets doesn't remove anything here, so a key found in it may already have
    // been taken from byMasterID.
    QHash<qint64, QString> masterIDsByLumbreID;
    // Sums over the entries that UpdateAssets has matched. Entries without an asset in the
    // catalogue aren't included.
    int matchedViews = 0;
    int matchedInteractions = 0;

    void Add(const KRTUI_asset& asset) {
        // Skip an entry without a master ID. Otherwise UpdateAssets would give its counts to the first asset in the
        // catalogue that has no master ID either.
        if (asset.master_id.isEmpty())
            return;
        // The first entry wins, and the second is only reported. Its counts are not added to those
        // of the first.
        if (const auto existing = byMasterID.constFind(asset.master_id); existing != byMasterID.cend()) {
            VL::ReportAppEvent(
                AppEvent::DuplicateRecentAsset, nullptr,
                Util::SafeFormat("{0}: {1}/{2} and {3}/{4}", {asset.master_id, existing->views, existing->interactions,
                                                              asset.views, asset.interactions}));
            return;
        }
        byMasterID.insert(asset.master_id, asset);
        // -1 means that there is no Lumbre ID. Stored as a key, it would link all such entries to
        // one another.
        if (asset.LumbreID() != -1)
            masterIDsByLumbreID.insert(asset.LumbreID(), asset.master_id);
    }
};

// Calculates each change before it overwrites the old count, since the difference would otherwise
// be 0. With 12 stored views and 15 new ones, the change is 3 and the date moves to `date`. If the
// views drop from 12 to 0, the change is -12 and the old date stays.
void SetCounts(Asset& asset, int views, int interactions, const DateTime& date) {
    asset.SetViewChanges(views - asset.RecentViews());
    asset.SetRecentViews(views);
    if (asset.ViewChanges() > 0)
        asset.SetLastViewDate(date);
    asset.SetInteractionChanges(interactions - asset.RecentInteractions());
    asset.SetRecentInteractions(interactions);
    if (asset.InteractionChanges() > 0)
        asset.SetLastInteractionDate(date);
}

Task<> UpdateAssets(UnmatchedEntries* unmatched, DateTime date) {
    TimeSlice timeSlice;
    const auto next = Dbs::Assets().MakeCursor();
    while (const auto stored = next()) {
        // Work on a copy, so that the stored asset remains available for the comparison below.
        const auto asset = std::make_shared<Asset>(*stored);
        // If neither ID leads to an entry, the key is empty or unknown. Add never stores an empty
        // key, so take() then returns an empty entry.
        const QString key =
            asset->MasterID().isEmpty() ? unmatched->masterIDsByLumbreID.value(asset->LumbreID()) : asset->MasterID();
        // If the portal no longer lists the asset, this entry is empty, and resets the counts of the asset to 0.
        const KRTUI_asset entry = unmatched->byMasterID.take(key);
        // Gives an asset that was found by its Lumbre ID the master ID it lacked. For other assets
        // the value stays the same.
        if (!entry.master_id.isEmpty())
            asset->SetMasterID(key);
        unmatched->matchedViews += entry.views;
        unmatched->matchedInteractions += entry.interactions;
        SetCounts(*asset, entry.views, entry.interactions, date);
        // Assets whose data haven't changed are not written again.
        if (asset->SharedData() != stored->SharedData())
            Dbs::Assets().AddOrUpdate(asset, false);
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
    }
    // Sent once after the loop instead of once per asset.
    Dbs::Batches().NotifyReset(false);
}

/// Adds details that only the image API has. If the request fails, the asset keeps the values from the portal's list.
Task<> FetchDetails(std::shared_ptr<Asset> asset, std::stop_token stop) {
    try {
        const bool isVideo = asset->AssetMediaType() == MediaType::Video;
        const QRN_Assets answer = co_await QRNCmd::ParseAssetsFromAnswerAsync(co_await QRNCmd::GetAssetsAsync(
            QRNKey::AccountSite, isVideo, {asset->MasterID()},
            isVideo ? QRNCmd::FieldsRecentVideos : QRNCmd::FieldsRecentImages, Dbs::Options().KeywordLanguage(), stop));
        const auto hits = answer.assets(isVideo);
        // With no hit there is nothing to copy, and with several it is unclear which one is meant.
        // In both cases the asset keeps the portal's values.
        if (!hits || hits->size() != 1)
            co_return;
        const QRN_Asset& published = *hits->front();
        asset->SetDescription(published.caption);
        asset->SetShootDate(published.DateCreated());
        asset->SetType(published.AssetType());
        asset->SetHasRelease(published.HasRelease());
        asset->SetRawUploadedAt(published.DateSubmitted());
        asset->SetShootCountry(published.Country());
        asset->Change([&](AssetFields& f) { Portfolio::AddKeywords(f.TermRefs, published); });
        if (Dbs::Admin().DomainIsLUMBRE())
            asset->SetRawLumbreCollection(published.LumbreCollection());
    } catch (const TaskCancelled&) {
        throw;
    } catch (...) {
        // Not passed on, so AddAsset still adds the asset. A cancellation does leave this
        // function, and the asset is then not added.
        VL::ReportAppEvent(AppEvent::RecentAssetDetailsMissing, std::current_exception(), "Asset " + asset->MasterID());
    }
}

Task<> AddAsset(KRTUI_asset entry, DateTime date, std::stop_token stop) {
    const auto isKnown = [&] { return Dbs::Assets().GetForMasterID(entry.master_id) != nullptr; };
    // Checked first to save the request for an asset that is already there.
    if (isKnown())
        co_return;
    const AssetType type = entry.AssetType();
    const auto asset = std::make_shared<Asset>();
    asset->SetType(type);
    asset->SetMasterID(entry.master_id);
    asset->SetLumbreID(entry.LumbreID());
    asset->SetStatus(AssetStatus::Active);
    asset->SetTitle(entry.title);
    asset->SetThumbnailUrl(entry.thumbnail_url);
    asset->SetRawUploadedAt(entry.UploadedAt());
    SetCounts(*asset, entry.views, entry.interactions, date);
    co_await FetchDetails(asset, stop);
    // Check again, because other code may have added the asset while the request was running. This
    // must come before the batch is created, or a batch could be made for nothing.
    if (isKnown())
        co_return;
    asset->SetBatchID(Dbs::Batches().CreateOrUpdatePortfolioBatch(Batch::TypeForAssetType(type))->ID());
    Dbs::Assets().AddOrUpdate(asset, false);
    // The request passes only the ID, so the asset has to be in the catalogue first.
    Macros::DownloadAssetThumbs().Request(asset->ID());
    LogSyncResult(Env::rsc(Phrase::AddedPortfolioAsset, entry.master_id), Env::rsc(Phrase::AddedFromRecentActivity),
                  asset->BatchName());
}

QString FormatSigned(int difference) {
    // The plus flag always writes a sign: 5 becomes +5, -3 stays -3, and 0 becomes +0.
    return QString::asprintf("%+d", difference);
}

/// Reads the portal's list of recently viewed assets. Updates the views and interactions of all assets in the
/// catalogue, and adds assets that are only in the list. Returns the result as a text for the history.
Task<QString> ReadActivity(SyncRun run) {
    // Taken before the first request, so that activity during the download falls into the period
    // that the next fetch reports.
    const DateTime start = DateTime::UtcNow();
    const AdminFields before = Dbs::Admin().Data();
    const QString since = Util::GetSmartDateTimeString(
        before.ActivityFetchedOn ? std::optional(before.ActivityFetchedOn->ToLocal()) : std::nullopt);
    KRTUI_RecentActivity page = co_await KRTUICmd::GetRecentActivity(0, PageSize, run.Token);
    // Calculate the hash now, because the loop below replaces `page` with later pages.
    const QByteArray hash = KRTUI_RecentActivity(page).CalcHash();
    // Returning here leaves ActivityFetchedOn alone, so `since` keeps naming the last fetch that
    // found a change.
    if (page.views == before.ActivityCount1 && page.interactions == before.ActivityCount2)
        co_return Env::rsc(Phrase::ActivityUnchangedSince, page.views, page.interactions, since);

    UnmatchedEntries unmatched;
    // `offset` is the start of the next page. With a total of 250, pages are read at 0, 100 and
    // 200, and the loop ends at 300. With a total of 100, it ends after the first page.
    for (int offset = PageSize;; offset += PageSize) {
        for (const KRTUI_asset& asset : page.assets)
            unmatched.Add(asset);
        if (offset >= page.total || run.Cancelled())
            break;
        page = co_await KRTUICmd::GetRecentActivity(offset, PageSize, run.Token);
        // Treat an empty page as an error. Otherwise the counts of the assets that it should list would drop to 0.
        if (page.assets.empty())
            throw APIParseException(nullptr);
    }
    // A partial list must not reach UpdateAssets, which would reset the counts of the assets on
    // the unread pages to 0. GetAsync replaces the empty text.
    if (run.Cancelled())
        co_return {};
    // Also return before UpdateAssets, since an empty list would reset every asset in the
    // catalogue.
    if (unmatched.byMasterID.isEmpty()) {
        VL::ReportAppEvent(AppEvent::RecentAssetsEmpty, nullptr,
                           Util::SafeFormat("Views {0}, interactions {1}, assets {2}",
                                            {page.views, page.interactions, qsizetype(page.assets.size())}));
        co_return Env::rsc(Phrase::NoRecentlyActiveAssets);
    }

    co_await UpdateAssets(&unmatched, start);
    // The first fetch has no earlier date to count from, so its text gives totals instead of
    // differences.
    const QString result =
        before.ActivityFetchedOn
            ? Env::rsc(Phrase::ActivitySince, FormatSigned(unmatched.matchedViews - before.ActivityCount1),
                       FormatSigned(unmatched.matchedInteractions - before.ActivityCount2), since)
            : Env::rsc(Phrase::ActivityNumbers, page.views, page.interactions);
    // Stored only after UpdateAssets. If a page can't be read, the old totals remain, and the next
    // fetch doesn't take the early exit by mistake.
    Dbs::Admin().Change([&](AdminFields& f) {
        f.ActivityCount1 = page.views;
        f.ActivityCount2 = page.interactions;
        f.ActivityHash = hash;
        f.ActivityFetchedOn = start;
    });
    const qsizetype missingCount = unmatched.byMasterID.size();
    if (missingCount == 0)
        co_return result;
    // AddAsset puts assets into a portfolio batch. Such a batch without a note would make
    // ImportNeeded() false before the import has run.
    if (Macro_GetPortfolio::ImportNeeded())
        co_return result + ", " + Env::rsc(Phrase::ActivityAssetsHeldBack, missingCount);
    // as_const avoids a detach of the map. After a cancellation, the remaining entries are passed
    // over.
    for (const KRTUI_asset& entry : std::as_const(unmatched.byMasterID))
        if (!run.Cancelled())
            co_await AddAsset(entry, start, run.Token);
    co_return result + ", " + Env::rsc(Phrase::ActivityAssetsAdded, missingCount);
}

} // namespace

Task<> Macro_GetRecentActivity::GetAsync(SyncRun run) {
    if (Running() || !TestAndReportExecIsAllowed())
        co_return;
    const Run running(*this);
    run.ShowAction(Env::rsc(Phrase::RecentActivity));
    StepEntry entry(Phrase::GettingRecentActivity);
    try {
        const QString result = co_await ReadActivity(run);
        // A cancellation can also end ReadActivity without an exception, so the token decides
        // which text is logged.
        entry.LogSuccess(run.Cancelled() ? Env::rsc(Phrase::Canceled) : result);
    } catch (const TaskCancelled&) {
        entry.LogSuccess(Env::rsc(Phrase::Canceled));
        throw;
    } catch (...) {
        run.ShowFailure();
        entry.LogFailure(AppEvent::RecentActivityImportFailed);
    }
}

} // namespace Velmora
