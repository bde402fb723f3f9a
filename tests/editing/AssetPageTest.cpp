#include "editing/AssetPage.h"

#include "runtime/Deployment.h"
#include "support/TestWorld.h"

namespace Velmora {

using AssetPageTest = TestWorld;

TEST_F(AssetPageTest, OnlyAddressesOfAssetPagesAreRecognized) {
    const QString quarrin = Deployment::Current().pages.Quarrin, lumbre = Deployment::Current().pages.Lumbre;
    const std::pair<QString, std::optional<AssetPage>> cases[] = {
        {' ' + quarrin + "photo/0123?from=a/9 \n", AssetPage{false, false, "123"}},
        {quarrin + "footage/waves/77", AssetPage{false, true, "77"}},
        {lumbre + "photo/asset-lb456-page", AssetPage{true, false, "456"}},
        {lumbre + "video/old-bulb-lb456-789", AssetPage{true, true, "456"}},
        {lumbre + "assets/456?media=2", AssetPage{true, true, "456"}},
        {lumbre + "photo/asset-456-page", {}},
        {lumbre + "photo/456", {}},
        {quarrin + "photo/12a", {}},
        {quarrin + "photo/99999999999999999999", {}},
        {"https://elsewhere.example/photo/123", {}},
        {"beach, 123", {}},
    };
    for (const auto& [text, page] : cases)
        EXPECT_EQ(AssetPage::ParseAddress(text), page) << qPrintable(text);
}

} // namespace Velmora
