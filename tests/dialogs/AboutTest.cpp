/*
 * Tests both ways to leave the about dialog, the Return key and the link to the product's site,
 * and checks which addresses the platform was asked to open.
 */
#include "DialogTest.h"
#include "dialogs/AboutController.h"
#include "runtime/Deployment.h"

namespace Velmora {

namespace {

using AboutTest = DialogTest;

TEST_F(AboutTest, ReturnClosesTheDialogThatShowsTheVersion) {
    // The fourth number differs from the others, so the test would notice if the dialog showed it.
    Env::Current().SoftVersion = {3, 2, 1, 7};
    Open<AboutController>();
    EXPECT_EQ(Text("version"), "Version 3.2.1");
    EXPECT_TRUE(Confirm());
    EXPECT_TRUE(Platform().openedAddresses.isEmpty()) << "Return has opened the web site";
}

TEST_F(AboutTest, AButtonOpensTheWebSiteAndClosesTheDialog) {
    Open<AboutController>();
    Click({"goToVLSite"});
    EXPECT_EQ(Platform().openedAddresses, QStringList(Deployment::Current().pages.Product));
    EXPECT_EQ(GetUseCount(UIEvent::AboutProductSite), 1) << "the click isn't counted in the statistics of use";
    EXPECT_FALSE(Window().isVisible());
}

} // namespace

} // namespace Velmora
