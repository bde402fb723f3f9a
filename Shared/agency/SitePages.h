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
    static QString GetURL(const Batch& batch);
    static QString GetURL(const Brief& brief);

    /// On the site that it comes from.
    static QString GetURL(const Board& board);

    /// Where customers find it, on the site of the account.
    static QString GetURL(const Asset& asset);

    /// What the account has on sale of a type there. Empty where the site has no such page.
    static QString GetLumbrePortfolioURL(AssetType type);
    static QString GetQuarrinPortfolioURL(AssetType type);

    /// The small picture that everybody may see. Empty for an asset that the agency doesn't sell yet.
    static QString GetThumbnailURL(const Asset& asset);
    static QString GetThumbnailURLForMasterID(const QString& masterID);

    /// The small picture with a watermark, as the site of the account shows it.
    static QString GetWatermarkedThumbnailURL(const Asset& asset);
};

} // namespace Velmora
