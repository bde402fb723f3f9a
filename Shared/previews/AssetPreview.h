#pragma once

#include "previews/Preview.h"

namespace Velmora {

/// The pages of the asset list, and the forms in which other pages show an asset. Main thread.
class AssetPreview {
public:
    using Selection = std::vector<std::shared_ptr<Asset>>;

    /// With the statistics, pointing at it tells what it earned.
    static Html ConstructImageTag(const Asset& asset, ImgSize size, bool withStatistics);

    /// Cards stand together in an element of the class "cards". The badge's style is "good", "warning", "bad",
    /// "accent" or "plain".
    static void AppendCard(Html& page, const Asset& asset, QStringView badgeStyle, QStringView badgeIcon,
                           const Html& badgeText, const std::vector<Html>& extraLines = {});
};

} // namespace Velmora
