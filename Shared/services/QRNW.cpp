#include "services/QRNW.h"

#include "portal/KRTUI.h"
#include "runtime/AppEvent.h"
#include "services/Addresses.h"
#include "services/ServiceWire.h"
#include "services/WebSession.h"
#include "settings/Options.h"

namespace Velmora {

using namespace ServiceWire::Site;

namespace {

ServiceClient Client() {
    return {WebSession::SettingsFor(Service::QRNW, 32'000'000), WebSession::RulesFor(AppEvent::SiteCallFailed, {0, 0})};
}

ServiceCall Get(const QString& path, bool defaultLocale, std::stop_token stop) {
    return {.request = KRTUI::WithLocale({.address = path}, defaultLocale),
            .stop = std::move(stop),
            .check = WebSession::RefuseSignInPage};
}

Task<std::vector<QRNW_DetailedAsset>> AsDetails(Task<HttpResponse> answer) {
    co_return co_await DeserializeAsync<std::vector<QRNW_DetailedAsset>>((co_await std::move(answer)).body);
}

} // namespace

bool QRNW_DetailedAsset::IsVideo() const {
    return asset_type == QString(VideoType);
}

QString QRNW_DetailedAsset::CompUrl() const {
    return IsVideo() || delivery_urls.comp_watermarked.isEmpty() ? delivery_urls.comp : delivery_urls.comp_watermarked;
}

qint32 QRNW_DetailedAsset::Largest(qint32 QRNW_Size::* dimension) const {
    if (largest_size)
        return *largest_size.*dimension;
    return sizes.empty() ? 0 : std::ranges::max(sizes, {}, dimension).*dimension;
}

Task<QByteArray> QRNWCmd::GetPortfolioAsync(const QString& artist, int page, bool videos, std::stop_token stop) {
    const QString path = QString(videos ? VideoPortfolioPath : PhotoPortfolioPath) + "?artist=" + AsQueryValue(artist)
                         + "&page=" + QString::number(page);
    return ReportingAs(AppEvent::GetSitePortfolioFailed,
                       Client().ReadAsync<QByteArray>(Get(path, true, std::move(stop))));
}

Task<QRNW_Assets> QRNWCmd::GetBoardAsync(const QString& boardID, std::stop_token stop) {
    const QString path = BoardsPath + AsPathSegment(boardID) + BoardAssetsSuffix;
    return ReportingAs(AppEvent::GetSiteBoardFailed, Client().ReadAsync<QRNW_Assets>(Get(path, true, std::move(stop))));
}

Task<std::vector<QRNW_DetailedAsset>> QRNWCmd::GetBoardAssetsAsync(const QStringList& ids, std::stop_token stop) {
    const QString path = QString(AssetsPath) + "?ids=" + AsQueryList(ids);
    return ReportingAs(AppEvent::GetSiteBoardAssetsFailed,
                       AsDetails(Client().SendAsync(Get(path, false, std::move(stop)))));
}

} // namespace Velmora
