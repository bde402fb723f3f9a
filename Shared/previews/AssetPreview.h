#pragma once

#include "grids/SharedList.h"
#include "previews/Preview.h"

namespace Velmora {

class Brief;

/// Builds the pages beside the asset list, and the cards, pictures and links that show an asset on other pages. Main
/// thread only.
class AssetPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Asset>& asset);
    static Task<Html> MultiInfo(SharedList<Asset> assets);
    static Task<Html> SingleStats(std::shared_ptr<Asset> asset);
    static Task<Html> MultiStats(SharedList<Asset> assets);

    /// Returns the sales of these assets in two tables, the newest sales first. One table is for regular statements,
    /// the other for statements of the type Connect.
    static Task<Html> SaleTables(QStringList masterIDs);

    /// Returns the detail row with the brief ID or event ID of an asset or a batch. The ID is a link if the catalogue
    /// has the brief.
    static Html BriefCodeWithLink(bool isEditorial, const QString& code, const std::shared_ptr<Brief>& brief);

    /// Returns the CSS class that gives a status group its color on all pages (see Asset::StatusGroup).
    static QStringView GetStatusGroupStyle(int group);

    /// Returns the asset's picture. With `withStatistics`, its tooltip shows royalties and downloads.
    static Html ConstructImageTag(const Asset& asset, ImgSize size, bool withStatistics);

    /// Returns the address and the other attributes for a link that shows the asset in its batch. Screen readers read
    /// the asset's title and `status` for it.
    static Html LinkToBatch(const Asset& asset, const Html& status = {});

    /// Returns an icon that has the link of LinkToBatch.
    static Html ButtonToBatch(const Asset& asset, QStringView style, const Html& status = {});

    /// Appends a card with the asset's picture, badge and title. The element around the cards must have the CSS class
    /// "cards". `badgeStyle` is "good", "warning", "bad", "accent" or "plain".
    static void AppendCard(Html& page, const Asset& asset, QStringView badgeStyle, QStringView badgeIcon,
                           const Html& badgeText, const std::vector<Html>& extraLines = {});
};

} // namespace Velmora
