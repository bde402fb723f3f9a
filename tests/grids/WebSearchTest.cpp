#include "catalogue/Asset.h"
#include "grids/AssetGrid.h"
#include "support/ScriptedServiceTest.h"

namespace Velmora {

using WebSearchTest = ScriptedServiceTest;

TEST_F(WebSearchTest, SearchingTheWebByImageOpensTheBrowserOrExplainsTheFailure) {
    const auto video = std::make_shared<Asset>();
    video->SetType(AssetType::EditorialVideo);
    video->SetStatus(AssetStatus::Active);
    EXPECT_FALSE(AssetGrid::CommandAllow(AssetGridCommand::GoogleSearch, {video}).IsAllowed)
        << "the search is enabled for an asset without an ID";
    video->SetMasterID("77");
    const auto search = [&] {
        const auto countReactions = [&] { return Platform().openedAddresses.size() + Platform().alerts.size(); };
        const auto before = countReactions();
        AssetGrid::CommandExec(AssetGridCommand::GoogleSearch, {video});
        EXPECT_TRUE(RunUntil([&] { return countReactions() > before; })) << "neither a page nor an alert has opened";
    };

    SetJsonAnswer("images/videos",
                  R"({"videos":[{"display_sizes":[{"name":"poster","is_watermarked":true,"uri":"a b&c"}]}]})");
    search();
    constexpr const char* NotFound = R"({"videos":[],"videos_not_found":["77"]})";
    constexpr const char* Unreadable = "<html>";
    for (const char* answer : {NotFound, Unreadable}) {
        SetJsonAnswer("images/videos", answer);
        search();
    }
    EXPECT_EQ(Platform().openedAddresses, QStringList{Deployment::Current().pages.ImageSearch + "a+b%26c"});
    EXPECT_EQ(Platform().alerts.size(), 2);
}

} // namespace Velmora
