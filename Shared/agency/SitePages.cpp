/*
 * Builds the web addresses of batches, briefs, boards, assets, portfolios and thumbnails as plain
 * text, without any network access. Each address is a site, a folder and an encoded ID, joined by
 * BuildURL, and some get a query after it. The site comes from the options for batches and briefs,
 * from the deployment for boards, portfolios and plain thumbnails, and from the account's domain
 * for asset pages and watermarked thumbnails.
 */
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

// Adds no slash between site and folder, so the site must end with one. Encoding keeps special
// characters of an ID from changing the path or starting a query: "a/b c" becomes "a%2Fb%20c".
QString BuildURL(const QString& site, const char* folder, const QString& id) {
    return site + folder + QString::fromLatin1(QUrl::toPercentEncoding(id));
}

/// Returns the number that stands for the type of media in the addresses of the sites.
int GetMediaCode(MediaType type) {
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

// EditorialVideo would end up as photo here, so both portfolio functions return before they call
// this.
QString GetTypeQuery(AssetType type) {
    return type == AssetType::Illustration     ? QStringLiteral("?type=illustration")
           : type == AssetType::Video          ? QStringLiteral("?type=video")
           : type == AssetType::EditorialPhoto ? QStringLiteral("?type=editorial")
                                               : QStringLiteral("?type=photo");
}

} // namespace

QString SitePages::GetURL(const Batch& batch) {
    return BuildURL(Dbs::Options().GetServiceAddress(Service::KRTSITE), "batches/", batch.KRTID());
}

QString SitePages::GetURL(const Brief& brief) {
    return BuildURL(Dbs::Options().GetServiceAddress(Service::KRTSITE), "briefs/", brief.Data().KRTID);
}

QString SitePages::GetURL(const Board& board) {
    const auto& sites = Deployment::Current().pages;
    return BuildURL(board.Data().Source == BoardSource::Quarrin ? sites.Quarrin : sites.Lumbre, "boards/",
                    board.Data().APIID);
}

QString SitePages::GetURL(const Asset& asset) {
    // An asset without a master ID is addressed by its Lumbre ID instead.
    const QString id = asset.MasterID().isEmpty() ? asset.LumbreIDStr() : asset.MasterID();
    return BuildURL(Dbs::Admin().DomainUrl(), "assets/", id)
           + "?media=" + QString::number(GetMediaCode(asset.AssetMediaType()));
}

QString SitePages::GetLumbrePortfolioURL(AssetType type) {
    if (type == AssetType::EditorialVideo)
        return {};
    return BuildURL(Deployment::Current().pages.Lumbre, "portfolio/", Dbs::Admin().Data().LumbreUserName)
           + GetTypeQuery(type);
}

QString SitePages::GetQuarrinPortfolioURL(AssetType type) {
    if (type == AssetType::EditorialVideo)
        return {};
    const char* folder = type == AssetType::Video ? "artist-videos/" : "artist/";
    const bool isOfLumbre = type == AssetType::EditorialPhoto && !Dbs::Admin().DomainIsQUARRIN();
    // The source can be added with "&" because GetTypeQuery always supplies the "?" part first.
    return BuildURL(Deployment::Current().pages.Quarrin, folder, Dbs::Admin().GetMainQuarrinArtistName())
           + GetTypeQuery(type) + (isOfLumbre ? "&source=lumbre" : "");
}

QString SitePages::GetThumbnailURL(const Asset& asset) {
    return asset.MasterID().isEmpty() ? QString() : GetThumbnailURLForMasterID(asset.MasterID());
}

// Doesn't check for an empty ID, which would give an address that ends with "thumbs/".
// GetThumbnailURL checks this before the call.
QString SitePages::GetThumbnailURLForMasterID(const QString& masterID) {
    return BuildURL(Deployment::Current().pages.Quarrin, "thumbs/", masterID);
}

QString SitePages::GetWatermarkedThumbnailURL(const Asset& asset) {
    if (asset.MasterID().isEmpty())
        return {};
    const QString site = Dbs::Admin().DomainUrl();
    return asset.AssetMediaType() == MediaType::Video ? BuildURL(site, "posters/", asset.MasterID()) + ".jpg"
                                                      : BuildURL(site, "thumbs/", asset.MasterID());
}

} // namespace Velmora
