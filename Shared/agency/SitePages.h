#pragma once

#include <QString>

namespace Velmora {

class Asset;
class Batch;
class Board;
class Brief;
enum class AssetType;

/// Returns the addresses of records on the agency's web sites.
class SitePages {
public:
    /// Returns the batch's page on the portal's web site. It shows the assets of the batch, too.
    static QString GetURL(const Batch& batch);
    /// Returns the brief's page on the portal's web site.
    static QString GetURL(const Brief& brief);

    /// Returns the board's page on Quarrin or Lumbre, whichever site has the board.
    static QString GetURL(const Board& board);

    /// Returns the page on which customers find the asset. It is on Quarrin or Lumbre, depending on the account.
    static QString GetURL(const Asset& asset);

    /// These two functions return the address of the page with all assets of this type that the account sells on Lumbre
    /// or Quarrin. Empty if the site has no such page.
    static QString GetLumbrePortfolioURL(AssetType type);
    static QString GetQuarrinPortfolioURL(AssetType type);

    /// Returns the address of the asset's thumbnail, which anybody can download. Empty if the agency doesn't sell the
    /// asset yet.
    static QString GetThumbnailURL(const Asset& asset);
    static QString GetThumbnailURLForMasterID(const QString& masterID);

    /// Returns the address of the asset's thumbnail with a watermark. It is on Quarrin or Lumbre, depending on the
    /// account. Empty if the agency doesn't sell the asset yet.
    static QString GetWatermarkedThumbnailURL(const Asset& asset);
};

} // namespace Velmora
