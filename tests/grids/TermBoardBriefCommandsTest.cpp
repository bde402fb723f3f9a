#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "grids/BoardGrid.h"
#include "grids/BriefGrid.h"
#include "grids/Sorts.h"
#include "grids/TermGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class TermBoardBriefCommandsTest : public TestWorld {
protected:
    static std::shared_ptr<Board> AddBoard(const QString& apiID, const QStringList& assetMasterIDs = {}) {
        const auto board = std::make_shared<Board>();
        board->Change([&](BoardFields& f) {
            f.APIID = apiID;
            f.AssetMasterIDs = assetMasterIDs;
        });
        return Dbs::Boards().AddOrUpdate(board);
    }

    template <typename Change>
    static std::shared_ptr<Brief> AddBrief(Change change) {
        const auto brief = std::make_shared<Brief>();
        brief->Change(change);
        return Dbs::Briefs().AddOrUpdate(brief);
    }

    /// Returns how often the user has run a command.
    static quint32 Count(UIEvent event) { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }
};

TEST_F(TermBoardBriefCommandsTest, ALinkShowsItsAssetInTheBatchOrAmongAllAssets) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto inBatch = std::make_shared<Asset>();
    inBatch->Change([&](AssetFields& f) { f.BatchID = batch->ID(); });
    Dbs::Assets().AddOrUpdate(inBatch, true);
    const auto withoutBatch = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto getLinkedID = [](const auto& asset) { return asset->ID().toString(QUuid::WithoutBraces); };

    TermGrid::CommandExec(TermGridCommand::GoToBatch, {}, getLinkedID(inBatch));
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);
    BoardGrid::CommandExec(BoardGridCommand::GoToBatch, {}, "no asset");
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);
    BoardGrid::CommandExec(BoardGridCommand::GoToBatch, {}, getLinkedID(withoutBatch));
    EXPECT_FALSE(Dbs::Admin().ActiveBatch()) << "the list shows only the active batch and hides the asset";
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, inBatch->ID()),
                                                      std::pair(UISection::Assets, withoutBatch->ID())}));
    EXPECT_FALSE(TermGrid::CommandAllow(TermGridCommand::GoToBatch, {}).IsAllowed);
}

TEST_F(TermBoardBriefCommandsTest, BoardsAreDeletedOnceTheUserAgrees) {
    using enum BoardGridCommand;
    const BoardGrid::Selection boards = {AddBoard("1"), AddBoard("2")};
    AddBoard("3");
    EXPECT_FALSE(BoardGrid::CommandAllow(Delete, {}).IsAllowed);
    BoardGrid::CommandExec(Delete, boards);
    EXPECT_EQ(Dbs::Boards().Count(), 3) << "a board was deleted although the user said no";
    Platform().answers = {true, true};
    BoardGrid::CommandExec(Delete, boards);
    BoardGrid::CommandExec(Delete, Dbs::Boards().AsList());
    EXPECT_EQ(Dbs::Boards().Count(), 0);
    EXPECT_EQ(Platform().questions.mid(1),
              QStringList({"Do you want to delete these 2 boards?", "Do you want to delete this board?"}));
    EXPECT_EQ(Count(UIEvent::DeleteBoards), 3U);
}

TEST_F(TermBoardBriefCommandsTest, ABoardOpensInTheBrowserAndALinkRemovesAnAssetFromIt) {
    using enum BoardGridCommand;
    const auto board = AddBoard("a/1", {"7", "8", "7"});
    const auto local = AddBoard({}, {"7"});
    EXPECT_FALSE(BoardGrid::CommandAllow(ViewOnSite, {local}).IsAllowed);
    EXPECT_FALSE(BoardGrid::CommandAllow(ViewOnSite, {board, local}).IsAllowed);
    BoardGrid::CommandExec(ViewOnSite, {local});
    BoardGrid::CommandExec(ViewOnSite, {board});
    ASSERT_EQ(Platform().openedAddresses.size(), 1);
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/boards/a%2F1")) << Platform().openedAddresses[0].toStdString();

    BoardGrid::CommandExec(RemoveAsset, {board, local}, "7");
    EXPECT_EQ(local->LocalAssetCount(), 1) << "the asset was removed although two boards are selected";
    BoardGrid::CommandExec(RemoveAsset, {board}, "7");
    EXPECT_EQ(board->Data().AssetMasterIDs, QStringList({"8", "7"})) << "both entries with the same ID were removed";
}

TEST_F(TermBoardBriefCommandsTest, ABatchCanBeCreatedForTheMediaTypeThatABriefWants) {
    using enum BriefGridCommand;
    constexpr qint64 MayUploadAllTypes = 0x1E;
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = MayUploadAllTypes; });
    const auto brief = AddBrief([](BriefFields& f) {
        f.Set(BriefFlag::IsVideo, true);
        f.ExpiresAt = DateTime::Now().AddDays(1);
    });
    const auto ended = AddBrief([](BriefFields& f) { f.ExpiresAt = DateTime(2020, 3, 9); });
    EXPECT_FALSE(BriefGrid::CommandAllow(CreatePhotoBatch, {brief}).IsAllowed);
    EXPECT_TRUE(BriefGrid::CommandAllow(CreateVideoBatch, {brief}).IsAllowed);
    EXPECT_FALSE(BriefGrid::CommandAllow(CreateVideoBatch, {brief, ended}).IsAllowed);
    for (const auto command : {CreatePhotoBatch, CreateVideoBatch, CreateIllustrationBatch})
        BriefGrid::CommandExec(command, {brief});
    EXPECT_EQ(Platform().briefBatches, (std::vector{std::pair(brief, MediaType::Video)}));

    BriefGrid::CommandExec(CreateIllustrationBatch, {ended});
    EXPECT_EQ(Platform().briefBatches.size(), 1u);
    EXPECT_EQ(Platform().alerts,
              QStringList(Env::rsc(Phrase::ThisBriefEndedOn, Util::GetSmartDateString(DateTime(2020, 3, 9)))));
}

TEST_F(TermBoardBriefCommandsTest, TheInterestCommandsAreEnabledIfTheyWouldChangeABrief) {
    using enum BriefGridCommand;
    const auto interesting = AddBrief([](BriefFields& f) { f.Set(BriefFlag::Interested, true); });
    const auto ordinary = AddBrief([](BriefFields&) {});

    const struct {
        BriefGrid::Selection briefs;
        bool allowsInterested, allowsNotInterested;
    } cases[] = {
        {.briefs = {}, .allowsInterested = false, .allowsNotInterested = false},
        {.briefs = {interesting}, .allowsInterested = false, .allowsNotInterested = true},
        {.briefs = {ordinary}, .allowsInterested = true, .allowsNotInterested = false},
        {.briefs = {interesting, ordinary}, .allowsInterested = true, .allowsNotInterested = true},
    };

    for (const auto& [briefs, allowsInterested, allowsNotInterested] : cases) {
        EXPECT_EQ(BriefGrid::CommandAllow(Interested, briefs).IsAllowed, allowsInterested)
            << briefs.size() << " selected";
        EXPECT_EQ(BriefGrid::CommandAllow(NotInterested, briefs).IsAllowed, allowsNotInterested)
            << briefs.size() << " selected";
    }
    BriefGrid::CommandExec(Interested, {interesting, ordinary});
    EXPECT_TRUE(ordinary->Is(BriefFlag::Interested));
    BriefGrid::CommandExec(NotInterested, {interesting, ordinary});
    EXPECT_FALSE(interesting->Is(BriefFlag::Interested));
}

TEST_F(TermBoardBriefCommandsTest, BriefsCanBeDeletedAndOpenedOnThePortal) {
    using enum BriefGridCommand;
    const auto brief = AddBrief([](BriefFields& f) { f.KRTID = "b 1"; });
    const auto other = AddBrief([](BriefFields&) {});
    EXPECT_FALSE(BriefGrid::CommandAllow(ViewOnKRTSite, {brief, other}).IsAllowed);
    BriefGrid::CommandExec(ViewOnKRTSite, {brief});
    EXPECT_TRUE(Platform().openedAddresses.value(0).endsWith("/briefs/b%201"));

    EXPECT_EQ(BriefGrid::CommandAllow(Delete, {brief, other}).Title, "Delete 2 Items…");
    Platform().answers = {true};
    BriefGrid::CommandExec(Delete, {brief, other});
    EXPECT_EQ(Platform().questions, QStringList("Do you want to delete these 2 items?"));
    EXPECT_EQ(Dbs::Briefs().Count(), 0);
}

TEST_F(TermBoardBriefCommandsTest, BriefsAndBoardsWithEqualValuesAreSortedByTheirIDs) {
    const auto first = AddBrief([](BriefFields& f) {
        f.KRTID = "a";
        f.MEID = "10";
    });
    const auto second = AddBrief([](BriefFields& f) {
        f.KRTID = "b";
        f.MEID = "9";
    });
    EXPECT_LT(BriefSort(+1, u"Title").Compare(*first, *second), 0);
    EXPECT_GT(BriefSort(-1, u"Title").Compare(*first, *second), 0);
    EXPECT_GT(BriefSort(+1, u"MEID").Compare(*first, *second), 0);
    EXPECT_EQ(BriefSort(+1, u"title").Compare(*first, *second), 0)
        << "briefs were sorted by a column that doesn't exist";

    const auto local = AddBoard({});
    const auto otherLocal = AddBoard({});
    EXPECT_LT(BoardSort(+1, u"APIID").Compare(*local, *AddBoard("7")), 0);
    EXPECT_EQ(BoardSort(+1, u"APIID").Compare(*local, *otherLocal), local->ID() < otherLocal->ID() ? -1 : 1);
}

TEST_F(TermBoardBriefCommandsTest, KeywordsAndBoardsCanBeCopiedToTheClipboard) {
    const auto term = Dbs::Terms().FindOrAddTerm("heron");
    EXPECT_EQ(TermGrid::CommandAllow(TermGridCommand::Copy, {term}).Title, "Copy (1 selected)");
    EXPECT_FALSE(TermGrid::CommandAllow(TermGridCommand::Copy, {}).IsAllowed);
    TermGrid::CommandExec(TermGridCommand::Copy, {term});
    EXPECT_TRUE(RunUntil([&] { return Platform().clipboard.contains("heron"); }));
    const auto board = AddBoard("1");
    board->Change([](BoardFields& f) { f.Name = "Wetlands"; });
    BoardGrid::CommandExec(BoardGridCommand::Copy, {board});
    EXPECT_TRUE(RunUntil([&] { return Platform().clipboard.contains("Wetlands"); }));
}

} // namespace

} // namespace Velmora
