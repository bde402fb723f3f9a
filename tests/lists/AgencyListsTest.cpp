#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "desktop/ListsTest.h"
#include "desktop/Menus.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

#include <QLabel>

namespace Velmora {

namespace {

class AgencyListsTest : public ListsTest {
protected:
    static std::shared_ptr<Brief> AddBrief(const QString& title, BriefType type,
                                           std::initializer_list<BriefFlag> media) {
        const auto brief = std::make_shared<Brief>();
        brief->Change([&](BriefFields& f) {
            f.Title = title;
            f.Type = type;
            for (const BriefFlag kind : media)
                f.Set(kind, true);
        });
        return Dbs::Briefs().AddOrUpdate(brief);
    }

    static void AddBoard(const QString& name, BoardType type) {
        const auto board = std::make_shared<Board>();
        board->Change([&](BoardFields& f) {
            f.Name = name;
            f.Type = type;
        });
        Dbs::Boards().AddOrUpdate(board);
    }
};

TEST_F(AgencyListsTest, BriefsAreFilteredByTypeAndByRequestedMedia) {
    AddBrief("Herons", BriefType::Creative, {BriefFlag::IsStills, BriefFlag::IsVideo});
    AddBrief("Maps", BriefType::Creative, {BriefFlag::IsIllustration});
    AddBrief("Trains", BriefType::Custom, {BriefFlag::IsVideo});
    auto& list = Open(UISection::Briefs);
    EXPECT_EQ(Find<QLabel>(Pane(), "itemCount").text(), "3 briefs");

    constexpr int Custom = 1, Photos = 0, Videos = 1;

    const struct {
        const char* effect;
        const char* filter;
        int segment;
        QStringList titles;
    } clicks[] = {
        {.effect = "hide custom briefs", .filter = "status", .segment = Custom, .titles = {"Herons", "Maps"}},
        {.effect = "hide photos, but Herons also asks for videos",
         .filter = "type",
         .segment = Photos,
         .titles = {"Herons", "Maps"}},
        {.effect = "hide videos, too", .filter = "type", .segment = Videos, .titles = {"Maps"}},
        {.effect = "show custom briefs, but Trains asks for videos",
         .filter = "status",
         .segment = Custom,
         .titles = {"Maps"}},
        {.effect = "show videos", .filter = "type", .segment = Videos, .titles = {"Herons", "Maps", "Trains"}},
    };

    for (const auto& [effect, filter, segment, titles] : clicks) {
        Click(filter, segment);
        auto shownTitles = GetColumnTexts(list, "Title");
        shownTitles.sort();
        EXPECT_EQ(shownTitles, titles) << effect;
    }
}

TEST_F(AgencyListsTest, ABriefCanBeMarkedGivenABatchAndDeletedFromItsList) {
    constexpr qint64 MayUploadAllMedia = 0x1E;
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = MayUploadAllMedia; });
    const auto brief = AddBrief("Herons", BriefType::Creative, {BriefFlag::IsVideo});
    auto& list = Open(UISection::Briefs);
    const auto openMenu = [&] { RightClick(*list.viewport(), GetCellCenter(list, "Herons")); };
    ChooseFromMenu(openMenu, {"Interested"});
    EXPECT_TRUE(brief->Is(BriefFlag::Interested));
    ChooseFromMenu(openMenu, {"Create Batch for Videos…"});
    EXPECT_EQ(Platform().briefBatches, (std::vector{std::pair(brief, MediaType::Video)}));

    ClickRow(list, "Herons");
    Platform().answers = {true};
    QTest::keyClick(&list, Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(CountRows(list), 0);
}

TEST_F(AgencyListsTest, TheListOfBoardsRemembersItsFilterAndItsView) {
    constexpr int StatisticsView = 1, OwnBoards = 0;
    AddBoard("Wetlands", BoardType::Own);
    AddBoard("Campaign", BoardType::Shared);
    {
        auto& list = Open(UISection::Boards);
        ASSERT_LT(FindColumn(list, "Downloads"), 0);
        Click("viewSelector", StatisticsView);
        EXPECT_GE(FindColumn(list, "Downloads"), 0);
        Click("type", OwnBoards);
    }
    EXPECT_EQ(Dbs::Admin().Data().Session.UIEvents[size_t(UIEvent::BoardView)], 1U);
    Open(UISection::History);
    auto& reopenedList = Open(UISection::Boards);
    EXPECT_EQ(GetColumnTexts(reopenedList, "Name"), QStringList("Campaign"));
    EXPECT_GE(FindColumn(reopenedList, "Downloads"), 0);
    EXPECT_EQ(Dbs::Admin().Data().Session.UIEvents[size_t(UIEvent::BoardView)], 1U)
        << "reopening the list counted as a use of the view selector";
}

TEST_F(AgencyListsTest, TheListShowsTheKeywordsOfTheActiveBatchOrOfAllAssets) {
    const auto sea = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto addAsset = [](const QString& keyword, const QUuid& batchID) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.BatchID = batchID;
            f.TermRefs.Add(Dbs::Terms().FindOrAddTerm(keyword)->ID());
        });
        Dbs::Assets().AddOrUpdate(asset, true);
    };
    addAsset("wave", sea->ID());
    addAsset("peak", {});
    Dbs::Terms().FindOrAddTerm("unused");
    Dbs::Admin().SetActiveBatch(sea);
    auto& list = Open(UISection::Terms);
    const auto waitForKeywords = [&](const QStringList& keywords) {
        return RunUntil([&] {
            clock_.Advance(200);
            auto shownKeywords = GetColumnTexts(list, "Keywords");
            shownKeywords.sort();
            return shownKeywords == keywords;
        });
    };
    EXPECT_TRUE(waitForKeywords({"wave"}));
    Dbs::Admin().SetActiveBatch({});
    EXPECT_TRUE(waitForKeywords({"peak", "wave"}));
    constexpr int OwnKeywords = 1;
    Click("type", OwnKeywords);
    EXPECT_EQ(CountRows(list), 0) << "both keywords are the user's own, so the filter must hide them";
}

} // namespace

} // namespace Velmora
