#include "agency/SitePages.h"

#include "agency/Board.h"
#include "agency/Brief.h"
#include "catalogue/Asset.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batch.h"

#include <QUrl>

namespace Velmora {

namespace {

QString Page(const QString& site, const char* folder, const QString& id) {
    return site + folder + QString::fromLatin1(QUrl::toPercentEncoding(id));
}

/// The sites' own numbers.
int CodeOf(MediaType type) {
    switch (type) {
    case MediaType::Photo:
        return 1;
    case MediaType::Video:
        return 2;
    case MediaType::Illustration:
        return 3;
    case MediaType::None:
        break;
    }
    return 0;
}

QString FilterOf(AssetType type) {
    return type == AssetType::Illustration     ? QStringLiteral("?type=illustration")
           : type == AssetType::Video          ? QStringLiteral("?type=video")
           : type == AssetType::EditorialPhoto ? QStringLiteral("?type=editorial")
                                               : QStringLiteral("?type=photo");
}

} // namespace

QString SitePages::Of(const Batch& batch) {
    return Page(Dbs::Options().Map(Service::KRTSITE), "batches/", batch.KRTID());
}

QString SitePages::Of(const Brief& brief) {
    return Page(Dbs::Options().Map(Service::KRTSITE), "briefs/", brief.Data().KRTID);
}

QString SitePages::Of(const Board& board) {
    const auto& sites = Deployment::Current().pages;
    return Page(board.Data().Source == BoardSource::Quarrin ? sites.Quarrin : sites.Lumbre, "boards/",
                board.Data().APIID);
}

QString SitePages::Of(const Asset& asset) {
    const QString id = asset.MasterID().isEmpty() ? asset.LumbreIDStr() : asset.MasterID();
    return Page(Dbs::Admin().DomainUrl(), "assets/", id) + "?media=" + QString::number(CodeOf(asset.AssetMediaType()));
}

QString SitePages::LumbrePortfolio(AssetType type) {
    if (type == AssetType::EditorialVideo)
        return {};
    return Page(Deployment::Current().pages.Lumbre, "portfolio/", Dbs::Admin().Data().LumbreUserName) + FilterOf(type);
}

QString SitePages::QuarrinPortfolio(AssetType type) {
    if (type == AssetType::EditorialVideo)
        return {};
    const char* folder = type == AssetType::Video ? "artist-videos/" : "artist/";
    const bool isOfLumbre = type == AssetType::EditorialPhoto && !Dbs::Admin().DomainIsQUARRIN();
    return Page(Deployment::Current().pages.Quarrin, folder, Dbs::Admin().GetMainQuarrinArtistName()) + FilterOf(type)
           + (isOfLumbre ? "&source=lumbre" : "");
}

QString SitePages::ThumbnailOf(const Asset& asset) {
    return asset.MasterID().isEmpty() ? QString() : Thumbnail(asset.MasterID());
}

QString SitePages::Thumbnail(const QString& masterID) {
    return Page(Deployment::Current().pages.Quarrin, "thumbs/", masterID);
}

QString SitePages::WatermarkedThumbnailOf(const Asset& asset) {
    if (asset.MasterID().isEmpty())
        return {};
    const QString site = Dbs::Admin().DomainUrl();
    return asset.AssetMediaType() == MediaType::Video ? Page(site, "posters/", asset.MasterID()) + ".jpg"
                                                      : Page(site, "thumbs/", asset.MasterID());
}

} // namespace Velmora
