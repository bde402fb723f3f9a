#pragma once

#include <QString>

namespace Velmora {

class Asset;
class Batch;
class Board;
class Brief;
enum class AssetType;

/// The web addresses of records on the agency's sites.
class SitePages {
public:
    /// On the portal, whose batch pages show the assets too.
    static QString Of(const Batch& batch);
    static QString Of(const Brief& brief);

    /// On the site that it comes from.
    static QString Of(const Board& board);

    /// Where customers find it, on the site of the account.
    static QString Of(const Asset& asset);

    /// What the account has on sale of a type there. Empty where the site has no such page.
    static QString LumbrePortfolio(AssetType type);
    static QString QuarrinPortfolio(AssetType type);

    /// The small picture that everybody may see. Empty for an asset that the agency doesn't sell yet.
    static QString ThumbnailOf(const Asset& asset);
    static QString Thumbnail(const QString& masterID);

    /// The small picture with a watermark, as the site of the account shows it.
    static QString WatermarkedThumbnailOf(const Asset& asset);
};

} // namespace Velmora
