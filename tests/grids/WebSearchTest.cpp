#include "catalogue/Asset.h"
#include "grids/AssetGrid.h"
#include "runtime/Phrase.h"
#include "support/ScriptedServiceTest.h"

namespace Velmora {

namespace {

/// Tests the command that searches the web for copies of an asset's picture. It asks the agency's image API for the
/// address of the picture, and opens a search engine with this address.
class WebSearchTest : public ScriptedServiceTest {
protected:
    WebSearchTest() {
        video->SetType(AssetType::EditorialVideo);
        video->SetStatus(AssetStatus::Active);
        video->SetMasterID("77");
    }

    /// Runs the command, and waits until the program opens a page or an alert.
    void SearchWeb() {
        const auto countReactions = [&] { return Platform().openedAddresses.size() + Platform().alerts.size(); };
        const auto before = countReactions();
        AssetGrid::CommandExec(AssetGridCommand::GoogleSearch, {video});
        EXPECT_TRUE(RunUntil([&] { return countReactions() > before; })) << "neither a page nor an alert has opened";
    }

    const std::shared_ptr<Asset> video = std::make_shared<Asset>();
};

TEST_F(WebSearchTest, SearchingTheWebForAVideoOpensTheBrowserWithTheAddressOfItsPicture) {
    SetJsonAnswer("images/videos",
                  R"({"videos":[{"display_sizes":[{"name":"poster","is_watermarked":true,"uri":"a b&c"}]}]})");
    SearchWeb();
    EXPECT_EQ(Platform().openedAddresses, QStringList{Deployment::Current().pages.ImageSearch + "a+b%26c"});
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(WebSearchTest, IfTheAgencyHasNoPictureToSearchForAnAlertAppears) {
    // To search the web for copies of an asset's picture, the program first asks the agency for the picture's address.
    const char* notFound = R"({"videos":[],"videos_not_found":["77"]})";
    const char* unreadable = "<html>";
    for (const char* answer : {notFound, unreadable}) {
        SetJsonAnswer("images/videos", answer);
        SearchWeb();
    }
    EXPECT_EQ(Platform().alerts.size(), 2) << "not every failed search has shown an alert";
    for (const QString& alert : Platform().alerts)
        EXPECT_TRUE(alert.startsWith(Env::rsc(Phrase::WebSearchFailed))) << alert.toStdString();
    EXPECT_EQ(Platform().openedAddresses, QStringList());
}

TEST_F(WebSearchTest, AnAssetThatTheAgencyDoesNotHaveCannotBeSearchedFor) {
    EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::GoogleSearch, {video}).IsAllowed);
    const QString noID;
    video->SetMasterID(noID);
    EXPECT_FALSE(AssetGrid::CommandAllow(AssetGridCommand::GoogleSearch, {video}).IsAllowed);
}

} // namespace

} // namespace Velmora
