/*
 * Passes pasted texts to AssetPage::ParseAddress and compares the site, media type and ID that it
 * finds, or the lack of a result, with a table.
 */
#include "editing/AssetPage.h"

#include "runtime/Deployment.h"
#include "support/TestWorld.h"

namespace Velmora {

using AssetPageTest = TestWorld;

TEST_F(AssetPageTest, OnlyAddressesOfAssetPagesAreRecognized) {
    // The user can paste the address of an asset's page on one of the agency's sites. The program then reads the site,
    // the media type and the ID from it.
    const QString quarrin = Deployment::Current().pages.Quarrin, lumbre = Deployment::Current().pages.Lumbre;

    // On Lumbre, the ID in a page's title is the number after "lb" at the start of a word:
    // "old-bulb-lb456-789" gives 456, neither stopping at "bulb" nor taking 789. Leading zeros are
    // dropped, so "0123" gives "123".
    const struct {
        const char* label;
        QString text;
        // Empty if the text must be rejected as a whole. A text that is partly right, such as an
        // address with the ID "12a", gives no page either.
        std::optional<AssetPage> expected;
    } cases[] = {
        {"with spaces, a leading zero and a query", ' ' + quarrin + "photo/0123?from=a/9 \n",
         AssetPage{.IsOnLumbre = false, .IsVideo = false, .ID = "123"}},
        {"a video with a title", quarrin + "footage/waves/77",
         AssetPage{.IsOnLumbre = false, .IsVideo = true, .ID = "77"}},
        {"a photo on Lumbre", lumbre + "photo/asset-lb456-page",
         AssetPage{.IsOnLumbre = true, .IsVideo = false, .ID = "456"}},
        {"a title with another number", lumbre + "video/old-bulb-lb456-789",
         AssetPage{.IsOnLumbre = true, .IsVideo = true, .ID = "456"}},
        {"a link that this program has made", lumbre + "assets/456?media=2",
         AssetPage{.IsOnLumbre = true, .IsVideo = true, .ID = "456"}},
        {"Lumbre's ID without \"lb\"", lumbre + "photo/asset-456-page", {}},
        {"Quarrin's form of address on Lumbre", lumbre + "photo/456", {}},
        {"an ID with a letter", quarrin + "photo/12a", {}},
        {"an ID that is too large", quarrin + "photo/99999999999999999999", {}},
        {"another web site", "https://elsewhere.example/photo/123", {}},
        {"keywords", "beach, 123", {}},
    };

    // The label and the text are printed on failure, because all cases share this line.
    for (const auto& [label, text, expected] : cases)
        EXPECT_EQ(AssetPage::ParseAddress(text), expected) << label << ": " << qPrintable(text);
}

} // namespace Velmora
