#pragma once

#include "grids/SharedList.h"
#include "previews/Preview.h"

namespace Velmora {

class Brief;

/// The pages of the asset list, and the forms in which other pages show an asset. Main thread.
class AssetPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Asset>& asset);
    static Task<Html> MultiInfo(SharedList<Asset> assets);
    static Task<Html> SingleStats(std::shared_ptr<Asset> asset);
    static Task<Html> MultiStats(SharedList<Asset> assets);

    /// The sales of these assets, the newest first, in a table for each kind of statement.
    static Task<Html> SaleTables(QStringList masterIDs);

    /// The fact of an asset or a batch that names its brief or event, with a link to a brief that the catalogue has.
    static Html BriefCodeWithLink(bool isEditorial, const QString& code, const std::shared_ptr<Brief>& brief);

    /// The color of the group, the same on every page (see Asset::StatusGroup).
    static QStringView GetStatusGroupStyle(int group);

    /// The asset's picture. With the statistics, pointing at it tells what it earned.
    static Html ConstructImageTag(const Asset& asset, ImgSize size, bool withStatistics);

    /// The attributes of a link that leads to the asset in its batch.
    static Html LinkToBatch(const Asset& asset);

    /// An icon that leads to the asset in its batch. Screen readers tell it by the asset's title.
    static Html ButtonToBatch(const Asset& asset, QStringView style);

    /// Cards stand together in an element of the class "cards". The badge's style is "good", "warning", "bad",
    /// "accent" or "plain".
    static void AppendCard(Html& page, const Asset& asset, QStringView badgeStyle, QStringView badgeIcon,
                           const Html& badgeText, const std::vector<Html>& extraLines = {});
};

} // namespace Velmora
