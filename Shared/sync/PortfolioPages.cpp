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

/// So many IDs of a page that are refused one by one say that the IDs are not the trouble.
constexpr int MaxRefusalsPerPage = 10;

struct Page {
    Map* map;
    QRNKey key;
    bool videos;
    QStringList ids;
    QString fields;
    std::stop_token stop;
};

QString KindText(bool videos) {
    return Env::rsc(videos ? Phrase::Videos : Phrase::Photos);
}

/// Gives how many assets came.
Task<int> FetchQRNAssetsForPageAndKey(Page page) {
    const QByteArray text = co_await QRNCmd::GetAssetsAsync(page.key, page.videos, page.ids, page.fields,
                                                            Refs::Languages().DefaultLanguage(), page.stop);
    const auto answer = std::make_shared<const QRN_Assets>(co_await QRNCmd::ReadAssetsAsync(text));
    const auto found = answer->assets(page.videos).value_or(std::vector<const QRN_Asset*>());
    for (const QRN_Asset* asset : found)
        page.map->SetForID(page.key, page.videos, asset->id, {answer, asset});
    for (const QString& id : answer->assetsNotFound(page.videos).value_or(QStringList()))
        page.map->SetForID(page.key, page.videos, id, nullptr);
    co_return int(found.size());
}

/// One ID that the image API doesn't like spoils its whole page, so that is asked for again ID by ID.
Task<int> FetchQRNAssetsForPageAndKeyWithRecovery(Page page) {
    std::exception_ptr pageRefusal;
    try {
        co_return co_await FetchQRNAssetsForPageAndKey(page);
    } catch (const APIHttpException& e) {
        if (e.Status() != 400)
            throw;
        pageRefusal = std::current_exception();
    }
    int found = 0;
    int refusals = 0;
    for (const QString& id : std::exchange(page.ids, {})) {
        try {
            page.ids = {id};
            found += co_await FetchQRNAssetsForPageAndKey(page);
        } catch (const APIHttpException& e) {
            if (e.Status() != 400 || ++refusals == MaxRefusalsPerPage)
                std::rethrow_exception(pageRefusal);
            VL::ReportAppEvent(AppEvent::PortfolioAssetSkipped, std::current_exception());
        }
    }
    co_return found;
}

/// Both have ended when this has, also when one fails.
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

Task<> FetchQRNAssetsForMasterIDMap(SyncRun run, Map* map, bool videos, bool onlyDiscovered) {
    const bool atLumbre = Dbs::Admin().DomainIsLUMBRE();
    const QString& fields = videos ? QRNCmd::FieldsPortfolioVideos : QRNCmd::FieldsPortfolioImages;
    const QString& agencyFields = Dbs::Admin().DomainIsQUARRIN() ? fields : QRNCmd::FieldsPresence;
    const QString site = atLumbre ? QStringLiteral("%1 / %2").arg(Literals::LumbreDomain, Literals::QuarrinDomain)
                                  : Literals::QuarrinDomain.toString();
    const auto pages = map->CreateMasterIDPages(videos, onlyDiscovered);
    int onLumbre = 0;
    int onQuarrin = 0;
    for (const QStringList& ids : pages) {
        if (run.Cancelled())
            break;
        const RateLimiter pace;
        auto agency =
            FetchQRNAssetsForPageAndKeyWithRecovery({map, QRNKey::Agency, videos, ids, agencyFields, run.Token});
        auto brand =
            atLumbre
                ? FetchQRNAssetsForPageAndKeyWithRecovery({map, QRNKey::SecondBrand, videos, ids, fields, run.Token})
                : ReturnZeroAsync();
        const auto [atAgency, atBrand] = co_await WaitForBoth(std::move(agency), std::move(brand));
        onQuarrin += atAgency;
        onLumbre += atBrand;

        const QString action = onlyDiscovered ? Env::rsc(Phrase::GettingNewlyFoundAssets, KindText(videos))
                                              : Env::rsc(Phrase::GettingPortfolioAssetsFrom, site);
        const QString count =
            atLumbre ? QStringLiteral("%1 / %2").arg(onLumbre).arg(onQuarrin) : QString::number(onQuarrin);
        run.ShowAction(action);
        LogAssetCount(action, videos, count);
        if (Dbs::Options().Is(Switch::DetailedFetchPortfolioLogging))
            VL::ReportAppEvent(
                AppEvent::PortfolioPageRead, nullptr,
                Util::SafeFormat("Map {0}, assets {1}, videos {2}, discovered {3}, Lumbre {4}, Quarrin "
                                 "{5}, site {6}, pages {7}, IDs {8}, found {9}, at Lumbre {10}",
                                 {map->Count(), Dbs::Assets().Count(), int(videos), int(onlyDiscovered), onLumbre,
                                  onQuarrin, site, qsizetype(pages.size()), ids.join(','), count, int(atLumbre)}));
        if (!run.Cancelled())
            co_await pace.Wait(run.Token);
    }
}

} // namespace Velmora::Portfolio
