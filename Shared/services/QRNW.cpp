#include "services/QRNW.h"

#include "portal/KRTUI.h"
#include "runtime/AppEvent.h"
#include "services/Addresses.h"
#include "services/ServiceProtocol.h"
#include "services/WebSession.h"
#include "settings/Options.h"

namespace Velmora {

using namespace ServiceProtocol::Site;

namespace {

ServiceClient MakeClient() {
    return {WebSession::MakeHttpSettings(Service::QRNW, 32'000'000),
            WebSession::MakeFailureAndRetryRules(AppEvent::SiteCallFailed, {0, 0})};
}

ServiceCall MakeGetCall(const QString& path, bool defaultLocale, std::stop_token stop) {
    return {.request = KRTUI::AddLocaleCookie({.address = path}, defaultLocale),
            .stop = std::move(stop),
            .checkAnswer = WebSession::ThrowIfSignInPage};
}

Task<std::vector<QRNW_DetailedAsset>> ReadDetails(Task<HttpResponse> answer) {
    co_return co_await DeserializeAsync<std::vector<QRNW_DetailedAsset>>((co_await std::move(answer)).body);
}

} // namespace

bool QRNW_DetailedAsset::IsVideo() const {
    return asset_type == QString(VideoType);
}

QString QRNW_DetailedAsset::CompUrl() const {
    return IsVideo() || delivery_urls.comp_watermarked.isEmpty() ? delivery_urls.comp : delivery_urls.comp_watermarked;
}

qint32 QRNW_DetailedAsset::GetLargest(qint32 QRNW_Size::* dimension) const {
    if (largest_size)
        return *largest_size.*dimension;
    return sizes.empty() ? 0 : std::ranges::max(sizes, {}, dimension).*dimension;
}

Task<QByteArray> QRNWCmd::GetPortfolioAsync(const QString& artist, int page, bool videos, std::stop_token stop) {
    const QString path = QString(videos ? VideoPortfolioPath : PhotoPortfolioPath)
                         + "?artist=" + EncodeQueryValue(artist) + "&page=" + QString::number(page);
    return ReportFailureAs(AppEvent::GetSitePortfolioFailed,
                           MakeClient().SendAndParseAsync<QByteArray>(MakeGetCall(path, true, std::move(stop))));
}

Task<QRNW_Assets> QRNWCmd::GetBoardAsync(const QString& boardID, std::stop_token stop) {
    const QString path = BoardsPath + EncodePathSegment(boardID) + BoardAssetsSuffix;
    return ReportFailureAs(AppEvent::GetSiteBoardFailed,
                           MakeClient().SendAndParseAsync<QRNW_Assets>(MakeGetCall(path, true, std::move(stop))));
}

Task<std::vector<QRNW_DetailedAsset>> QRNWCmd::GetBoardAssetsAsync(const QStringList& ids, std::stop_token stop) {
    const QString path = QString(AssetsPath) + "?ids=" + EncodeQueryList(ids);
    return ReportFailureAs(AppEvent::GetSiteBoardAssetsFailed,
                           ReadDetails(MakeClient().SendAsync(MakeGetCall(path, false, std::move(stop)))));
}

} // namespace Velmora
