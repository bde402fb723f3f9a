#include "backend/APIExceptions.h"
#include "catalogue/Assets.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/VL.h"
#include "services/QRNCmd.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "sync/PortfolioSteps.h"

namespace Velmora::Portfolio {

namespace {

/// If the image API refuses a request for many assets, the import requests them one by one, and skips those that are
/// refused again. After this many refusals, bad IDs can't be the reason, so the import fails.
constexpr int MaxRefusalsPerPage = 10;

struct PageRequest {
    Map* publishedAssets;
    QRNKey key;
    bool videos;
    QStringList ids;
    QString fields;
    std::stop_token stop;
};

QString KindText(bool videos) {
    return Env::rsc(videos ? Phrase::Videos : Phrase::Photos);
}

/// Gets the assets with the IDs `request.ids` from the image API with a single request, and stores them in
/// `request.publishedAssets`. Returns how many were found.
Task<int> FetchQRNAssetsForPageAndKey(PageRequest request) {
    const QByteArray text = co_await QRNCmd::GetAssetsAsync(request.key, request.videos, request.ids, request.fields,
                                                            Refs::Languages().DefaultLanguage(), request.stop);
    const auto answer = std::make_shared<const QRN_Assets>(co_await QRNCmd::ParseAssetsFromAnswerAsync(text));
    const auto found = answer->assets(request.videos).value_or(std::vector<const QRN_Asset*>());
    for (const QRN_Asset* asset : found)
        request.publishedAssets->SetForID(request.key, request.videos, asset->id, {answer, asset});
    for (const QString& id : answer->assetsNotFound(request.videos).value_or(QStringList()))
        request.publishedAssets->SetForID(request.key, request.videos, id, nullptr);
    co_return int(found.size());
}

/// Gets the assets like FetchQRNAssetsForPageAndKey, even if some of the IDs are bad. A single bad ID makes the image
/// API refuse the whole request, so after a refusal this function requests the assets one by one.
Task<int> FetchQRNAssetsForPageAndKeyWithRecovery(PageRequest request) {
    std::exception_ptr pageRefusal;
    try {
        co_return co_await FetchQRNAssetsForPageAndKey(request);
    } catch (const APIHttpException& e) {
        if (e.Status() != 400)
            throw;
        pageRefusal = std::current_exception();
    }
    int foundCount = 0;
    int refusals = 0;
    for (const QString& id : std::exchange(request.ids, {})) {
        try {
            request.ids = {id};
            foundCount += co_await FetchQRNAssetsForPageAndKey(request);
        } catch (const APIHttpException& e) {
            if (e.Status() != 400 || ++refusals == MaxRefusalsPerPage)
                std::rethrow_exception(pageRefusal);
            VL::ReportAppEvent(AppEvent::PortfolioAssetSkipped, std::current_exception());
        }
    }
    co_return foundCount;
}

/// Waits for both tasks, even if the first one fails: they use a map that the caller may delete afterwards.
Task<std::pair<int, int>> WaitForBoth(Task<int> first, Task<int> second) {
    std::pair<int, int> results;
    std::exception_ptr failure;
    try {
        results.first = co_await std::move(first);
    } catch (...) {
        failure = std::current_exception();
    }
    results.second = co_await std::move(second);
    if (failure)
        std::rethrow_exception(failure);
    co_return results;
}

Task<int> ReturnZeroAsync() {
    co_return 0;
}

} // namespace

void LogAssetCount(const QString& action, bool videos, const QString& count) {
    LogSyncResult(action, QStringLiteral("%1, %2: %3").arg(Env::rsc(Phrase::OK), KindText(videos), count));
}

Task<> FetchQRNAssetsForMasterIDMap(SyncRun run, Map* publishedAssets, bool videos, bool onlyDiscovered) {
    const bool isLumbreAccount = Dbs::Admin().DomainIsLUMBRE();
    const QString& fields = videos ? QRNCmd::FieldsPortfolioVideos : QRNCmd::FieldsPortfolioImages;
    const QString& agencyFields = Dbs::Admin().DomainIsQUARRIN() ? fields : QRNCmd::FieldsPresence;
    const QString site = isLumbreAccount
                             ? QStringLiteral("%1 / %2").arg(Literals::LumbreDomain, Literals::QuarrinDomain)
                             : Literals::QuarrinDomain.toString();
    const auto pages = publishedAssets->CreateMasterIDPages(videos, onlyDiscovered);
    int lumbreCount = 0;
    int quarrinCount = 0;
    for (const QStringList& ids : pages) {
        if (run.Cancelled())
            break;
        const RateLimiter rateLimiter;
        auto agencyTask = FetchQRNAssetsForPageAndKeyWithRecovery(
            {publishedAssets, QRNKey::Agency, videos, ids, agencyFields, run.Token});
        auto brandTask = isLumbreAccount ? FetchQRNAssetsForPageAndKeyWithRecovery(
                                               {publishedAssets, QRNKey::SecondBrand, videos, ids, fields, run.Token})
                                         : ReturnZeroAsync();
        const auto [agencyCount, brandCount] = co_await WaitForBoth(std::move(agencyTask), std::move(brandTask));
        quarrinCount += agencyCount;
        lumbreCount += brandCount;

        const QString action = onlyDiscovered ? Env::rsc(Phrase::GettingNewlyFoundAssets, KindText(videos))
                                              : Env::rsc(Phrase::GettingPortfolioAssetsFrom, site);
        const QString count = isLumbreAccount ? QStringLiteral("%1 / %2").arg(lumbreCount).arg(quarrinCount)
                                              : QString::number(quarrinCount);
        run.ShowAction(action);
        LogAssetCount(action, videos, count);
        if (Dbs::Options().Is(Switch::DetailedFetchPortfolioLogging))
            VL::ReportAppEvent(AppEvent::PortfolioPageRead, nullptr,
                               Util::SafeFormat("Map {0}, assets {1}, videos {2}, discovered {3}, Lumbre {4}, Quarrin "
                                                "{5}, site {6}, pages {7}, IDs {8}, found {9}, at Lumbre {10}",
                                                {publishedAssets->Count(), Dbs::Assets().Count(), int(videos),
                                                 int(onlyDiscovered), lumbreCount, quarrinCount, site,
                                                 qsizetype(pages.size()), ids.join(','), count, int(isLumbreAccount)}));
        if (!run.Cancelled())
            co_await rateLimiter.Wait(run.Token);
    }
}

} // namespace Velmora::Portfolio
