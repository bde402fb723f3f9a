#include "catalogue/Asset.h"
#include "grids/AssetGrid.h"
#include "support/ScriptedServiceTest.h"

namespace Velmora {

using WebSearchTest = ScriptedServiceTest;

TEST_F(WebSearchTest, SearchingTheWebByImageOpensTheBrowserOrExplainsTheFailure) {
    const auto video = std::make_shared<Asset>();
    video->SetType(AssetType::EditorialVideo);
    video->SetStatus(AssetStatus(70));
    EXPECT_FALSE(AssetGrid::CommandAllow(AssetGridCommand::GoogleSearch, {video}).IsAllowed);
    video->SetMasterID("77");
    const auto search = [&] {
        const auto shown = [&] { return Platform().openedAddresses.size() + Platform().alerts.size(); };
        const auto before = shown();
        AssetGrid::CommandExec(AssetGridCommand::GoogleSearch, {video});
        EXPECT_TRUE(RunUntil([&] { return shown() > before; }));
    };

    SetJsonAnswer("images/videos",
                  R"({"videos":[{"display_sizes":[{"name":"poster","is_watermarked":true,"uri":"a b&c"}]}]})");
    search();
    for (const char* answer : {R"({"videos":[],"videos_not_found":["77"]})", "<html>"}) {
        SetJsonAnswer("images/videos", answer);
        search();
    }
    EXPECT_EQ(Platform().openedAddresses, QStringList{Deployment::Current().pages.ImageSearch + "a+b%26c"});
    EXPECT_EQ(Platform().alerts.size(), 2);
}

} // namespace Velmora
