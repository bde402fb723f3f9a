/*
 * Fills the databases behind Dbs with briefs, boards or assets, opens the section that lists them,
 * and works its filters, menus and keys as a user would. The results are read from the table's
 * cells, from the stored data, or from Platform(), which records what the program opens and holds
 * the prepared answers to its questions. Records are added before the section is opened. The list
 * that Open returns lives until another section is opened, so a test that leaves a section must
 * fetch its list again.
 */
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
    // Returns what AddOrUpdate hands back, so that a test can later read a flag from this brief or
    // compare it with the one that a command has received.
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

    /// Adds an asset with this keyword, which the agency's vocabulary doesn't have.
    static void AddAsset(const QString& keyword, const QUuid& batchID) {
        // With an empty batchID the asset belongs to no batch. Its keyword is then listed while no
        // batch is active, but not while another one is.
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.BatchID = batchID;
            // The asset refers to its keyword by ID, so the term has to exist first. FindOrAddTerm
            // adds it on first use.
            f.TermRefs.Add(Dbs::Terms().FindOrAddTerm(keyword)->ID());
        });
        Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Waits until the list shows just these keywords.
    bool WaitForKeywords(const NSVLTableView& list, const QStringList& keywords) {
        // The condition itself moves the test's clock on by 200 in each round, so that updates
        // which wait for this clock can become due. The shown keywords are sorted before the
        // comparison, so callers must pass theirs in alphabetical order: {"peak", "wave"} can
        // match, {"wave", "peak"} can't.
        return RunUntil([&] {
            clock_.Advance(200);
            auto shownKeywords = GetColumnTexts(list, "Keywords");
            shownKeywords.sort();
            return shownKeywords == keywords;
        });
    }
};

TEST_F(AgencyListsTest, BriefsAreFilteredByTypeAndByRequestedMedia) {
    AddBrief("Herons", BriefType::Creative, {BriefFlag::IsStills, BriefFlag::IsVideo});
    AddBrief("Maps", BriefType::Creative, {BriefFlag::IsIllustration});
    AddBrief("Trains", BriefType::Custom, {BriefFlag::IsVideo});
    auto& list = Open(UISection::Briefs);
    EXPECT_EQ(Find<QLabel>(Pane(), "itemCount").text(), "3 briefs");

    // The list has two filters with several buttons. At first, all buttons are on. Each click turns one off or on
    // again.
    constexpr int Custom = 1, Photos = 0, Videos = 1;

    // The clicks build on one another, so their order matters. Herons is for photos and videos and
    // stays until both are off. Trains needs both custom briefs and videos, so it is missing after
    // the fourth click and returns with the fifth. Maps is for illustrations, which are never
    // turned off.
    const struct {
        const char* effect;
        const char* filter;
        int button;
        QStringList expectedTitles;
    } clicks[] = {
        {.effect = "hide custom briefs", .filter = "status", .button = Custom, .expectedTitles = {"Herons", "Maps"}},
        {.effect = "hide briefs for photos, but Herons is also for videos",
         .filter = "type",
         .button = Photos,
         .expectedTitles = {"Herons", "Maps"}},
        {.effect = "hide briefs for videos, too", .filter = "type", .button = Videos, .expectedTitles = {"Maps"}},
        {.effect = "show custom briefs, but Trains is for videos",
         .filter = "status",
         .button = Custom,
         .expectedTitles = {"Maps"}},
        {.effect = "show briefs for videos",
         .filter = "type",
         .button = Videos,
         .expectedTitles = {"Herons", "Maps", "Trains"}},
    };

    for (const auto& [effect, filter, button, expectedTitles] : clicks) {
        Click(filter, button);
        auto titles = GetColumnTexts(list, "Title");
        // The order of the rows isn't tested here, so the titles are sorted to match the
        // alphabetical lists above.
        titles.sort();
        EXPECT_EQ(titles, expectedTitles) << "this click should " << effect;
    }
}

TEST_F(AgencyListsTest, TheMenuOfABriefMarksItAsInteresting) {
    const auto brief = AddBrief("Herons", BriefType::Creative, {BriefFlag::IsVideo});
    auto& list = Open(UISection::Briefs);
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Herons")); }, {"Interested"});
    EXPECT_TRUE(brief->Is(BriefFlag::Interested));
}

TEST_F(AgencyListsTest, TheMenuOfABriefOpensTheDialogForANewBatch) {
    constexpr qint64 MayUploadAllMedia = 0x1E;
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = MayUploadAllMedia; });
    const auto brief = AddBrief("Herons", BriefType::Creative, {BriefFlag::IsVideo});
    auto& list = Open(UISection::Briefs);
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Herons")); }, {"Create Batch for Videos…"});
    // The comparison covers the whole record: the command must have run exactly once, for this
    // brief and for videos.
    EXPECT_EQ(Platform().briefBatches, (std::vector{std::pair(brief, MediaType::Video)}));
}

TEST_F(AgencyListsTest, DeleteRemovesABriefFromTheListIfTheUserConfirms) {
    AddBrief("Herons", BriefType::Creative, {BriefFlag::IsVideo});
    auto& list = Open(UISection::Briefs);
    ClickRow(list, "Herons");
    const bool confirmsDeletion = true;
    // The answer is set before the key is pressed, so that it is there when the program asks.
    Platform().answers = {confirmsDeletion};
    QTest::keyClick(&list, Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(CountRows(list), 0);
}

TEST_F(AgencyListsTest, TheListOfBoardsRemembersItsFilterAndItsView) {
    // A view is a set of columns. The statistics view has a column for downloads.
    constexpr int StatisticsView = 1, OwnBoards = 0;
    AddBoard("Wetlands", BoardType::Own);
    AddBoard("Campaign", BoardType::Shared);
    {
        auto& list = Open(UISection::Boards);
        // FindColumn returns a negative number if there is no such column. If this one were there
        // from the start, finding it after the click would prove nothing.
        ASSERT_LT(FindColumn(list, "Downloads"), 0);
        Click("viewSelector", StatisticsView);
        EXPECT_GE(FindColumn(list, "Downloads"), 0) << "the statistics view has no column for downloads";
        // Hide the user's own boards.
        Click("type", OwnBoards);
    }
    // Opening another section destroys the list.
    Open(UISection::History);
    // This is a new list, so its filter and view must come from what was stored while the first
    // one was open. Without the filter, Wetlands would be listed, too.
    auto& reopenedList = Open(UISection::Boards);
    EXPECT_EQ(GetColumnTexts(reopenedList, "Name"), QStringList("Campaign")) << "the list has forgotten its filter";
    EXPECT_GE(FindColumn(reopenedList, "Downloads"), 0) << "the list has forgotten its view";
}

TEST_F(AgencyListsTest, OnlyAClickOnTheViewSelectorIsCountedAsAUse) {
    // The program counts how often the user uses its functions.
    const auto countUses = [] { return Dbs::Admin().Data().Session.UIEvents[size_t(UIEvent::BoardView)]; };
    constexpr int StatisticsView = 1;
    AddBoard("Wetlands", BoardType::Own);
    Open(UISection::Boards);
    Click("viewSelector", StatisticsView);
    EXPECT_EQ(countUses(), 1U);
    Open(UISection::History);
    Open(UISection::Boards);
    EXPECT_EQ(countUses(), 1U) << "reopening the list, which shows the same view again, has been counted";
}

TEST_F(AgencyListsTest, TheListShowsTheKeywordsOfTheActiveBatchOrOfAllAssets) {
    const auto sea = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    AddAsset("wave", sea->ID());
    AddAsset("peak", {});
    // No asset uses this term. It is in neither of the expected lists below, which shows that a
    // term alone isn't enough to be listed.
    Dbs::Terms().FindOrAddTerm("unused");
    Dbs::Admin().SetActiveBatch(sea);
    auto& list = Open(UISection::Terms);
    EXPECT_TRUE(WaitForKeywords(list, {"wave"}));
    Dbs::Admin().SetActiveBatch({});
    EXPECT_TRUE(WaitForKeywords(list, {"peak", "wave"}));
}

TEST_F(AgencyListsTest, AFilterHidesKeywordsThatAreNotInTheAgencysVocabulary) {
    AddAsset("wave", {});
    auto& list = Open(UISection::Terms);
    // The keyword must be listed before the click. Otherwise the count of 0 at the end could also
    // come from a list that isn't filled yet.
    ASSERT_TRUE(WaitForKeywords(list, {"wave"}));
    constexpr int OwnKeywords = 1;
    Click("type", OwnKeywords);
    EXPECT_EQ(CountRows(list), 0);
}

} // namespace

} // namespace Velmora
