/*
 * Checks the commands and sort orders of the lists of terms, boards and briefs. Records are added
 * through Dbs, a command is queried with CommandAllow or run with CommandExec, and the effects are
 * read from the records, the active batch in Dbs::Admin() or what Platform() has recorded.
 * CommandExec can also get a text argument from a link on a page, such as the ID of an asset, and
 * then works without a selection. The tests of BriefSort and BoardSort look only at the sign or
 * value that Compare returns for two records.
 */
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

// The sorts take their direction as +1 or -1.
constexpr int Ascending = +1;
constexpr int Descending = -1;

class TermBoardBriefCommandsTest : public TestWorld {
protected:
    // An empty apiID makes a board that exists only locally and has no page on the agency's site.
    static std::shared_ptr<Board> AddBoard(const QString& apiID, const QStringList& assetMasterIDs = {}) {
        const auto board = std::make_shared<Board>();
        board->Change([&](BoardFields& f) {
            f.APIID = apiID;
            f.AssetMasterIDs = assetMasterIDs;
        });
        return Dbs::Boards().AddOrUpdate(board);
    }

    // The passed function fills in the fields before the brief is added, so the database gets it
    // complete. A test names only the fields it is about, and an empty function gives a brief with
    // default values.
    template <typename Change>
    static std::shared_ptr<Brief> AddBrief(Change change) {
        const auto brief = std::make_shared<Brief>();
        brief->Change(change);
        return Dbs::Briefs().AddOrUpdate(brief);
    }

    /// Returns how often the user has run a command.
    static quint32 Count(UIEvent event) { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }
};

TEST_F(TermBoardBriefCommandsTest, ALinkToAnAssetMakesItsBatchActiveAndSelectsTheAssetThere) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch), true);
    // The selection is empty, so the ID in the link is the only way to find the asset, and through
    // it the batch.
    TermGrid::CommandExec(TermGridCommand::GoToBatch, {}, asset->ID().toString(QUuid::WithoutBraces));
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, asset->ID())}));
}

TEST_F(TermBoardBriefCommandsTest, ALinkToAnUnknownAssetKeepsTheActiveBatch) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    // A batch is made active first. Without one, the test couldn't tell a batch that was kept from
    // one that was never set.
    Dbs::Admin().SetActiveBatch(batch);
    const QString invalidAssetID = "no asset";
    BoardGrid::CommandExec(BoardGridCommand::GoToBatch, {}, invalidAssetID);
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);
}

TEST_F(TermBoardBriefCommandsTest, ALinkToAnAssetWithoutBatchShowsTheAssetsOfAllBatches) {
    // The list of assets shows only those of the active batch, or all if no batch is active. So it can only show this
    // asset if no batch is active.
    const auto withoutBatch = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    // Another batch is active at the start, so the command has to clear it and can't succeed by
    // doing nothing.
    Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    BoardGrid::CommandExec(BoardGridCommand::GoToBatch, {}, withoutBatch->ID().toString(QUuid::WithoutBraces));
    EXPECT_FALSE(Dbs::Admin().ActiveBatch()) << "the list hides the asset";
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, withoutBatch->ID())}));
}

TEST_F(TermBoardBriefCommandsTest, TermsThemselvesHaveNoBatchToGoTo) {
    // A term may belong to assets of many batches. Only a link on the term's page names an asset, so only links run
    // this command.
    const auto term = Dbs::Terms().FindOrAddTerm("heron");
    // The command is refused both without a selection and with one, so the selection plays no
    // part.
    EXPECT_FALSE(TermGrid::CommandAllow(TermGridCommand::GoToBatch, {}).IsAllowed);
    EXPECT_FALSE(TermGrid::CommandAllow(TermGridCommand::GoToBatch, {term}).IsAllowed)
        << "the command is enabled for a selected term";
}

TEST_F(TermBoardBriefCommandsTest, BoardsAreDeletedOnlyIfTheUserAgrees) {
    using enum BoardGridCommand;
    const BoardGrid::Selection twoBoards = {AddBoard("1"), AddBoard("2")}, otherBoard = {AddBoard("3")};
    const bool yes = true, no = false;
    // Each question takes the next answer from the front. The first deletion is refused, and the
    // other two are confirmed.
    Platform().answers = {no, yes, yes};
    BoardGrid::CommandExec(Delete, twoBoards);
    EXPECT_EQ(Dbs::Boards().Count(), 3) << "a board was deleted although the user said no";
    BoardGrid::CommandExec(Delete, twoBoards);
    // The third board wasn't selected and has to be the only one left.
    EXPECT_EQ(Dbs::Boards().AsList(), otherBoard);
    BoardGrid::CommandExec(Delete, otherBoard);
    EXPECT_EQ(Dbs::Boards().Count(), 0);
    // The wording depends on the number of boards, and a single one is asked about without a
    // number. A refused question is asked again in full the next time.
    EXPECT_EQ(Platform().questions,
              QStringList({"Do you want to delete these 2 boards?", "Do you want to delete these 2 boards?",
                           "Do you want to delete this board?"}));
    // The event counts how often the command was run, not how often something was deleted, so the
    // refused attempt is included.
    EXPECT_EQ(Count(UIEvent::DeleteBoards), 3U);
    EXPECT_FALSE(BoardGrid::CommandAllow(Delete, {}).IsAllowed);
}

TEST_F(TermBoardBriefCommandsTest, OnlyABoardOfTheAgencysSiteOpensInTheBrowser) {
    using enum BoardGridCommand;
    const auto boardOnSite = AddBoard(/*apiID*/ "a/1"), local = AddBoard(/*apiID*/ {});
    EXPECT_FALSE(BoardGrid::CommandAllow(ViewOnSite, {local}).IsAllowed);
    // One local board is enough to disable the command, even if another selected board has a page.
    EXPECT_FALSE(BoardGrid::CommandAllow(ViewOnSite, {boardOnSite, local}).IsAllowed);
    // The command is run although it is disabled, so it has to check the board itself and open
    // nothing.
    BoardGrid::CommandExec(ViewOnSite, {local});
    EXPECT_EQ(Platform().openedAddresses, QStringList());
    BoardGrid::CommandExec(ViewOnSite, {boardOnSite});
    ASSERT_EQ(Platform().openedAddresses.size(), 1);
    // The slash of the ID becomes %2F, so that it doesn't start a new part of the path.
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/boards/a%2F1")) << Platform().openedAddresses[0].toStdString();
}

TEST_F(TermBoardBriefCommandsTest, AnAssetCanBeRemovedFromASingleSelectedBoard) {
    using enum BoardGridCommand;
    // A board is a collection of assets on one of the agency's sites. By mistake, this one contains the same asset
    // twice.
    const QString assetID = "7", otherAssetID = "8";
    // The first board holds 7, 8 and 7 again.
    const auto board = AddBoard("1", {assetID, otherAssetID, assetID}), otherBoard = AddBoard("2", {assetID});
    // The argument is the asset's MasterID here, unlike in GoToBatch, which gets the ID of the
    // record. With two boards selected, nothing may change.
    BoardGrid::CommandExec(RemoveAsset, {board, otherBoard}, assetID);
    EXPECT_EQ(otherBoard->Data().AssetMasterIDs, QStringList(assetID))
        << "the asset was removed although two boards are selected";
    BoardGrid::CommandExec(RemoveAsset, {board}, assetID);
    // Of 7, 8, 7 only the first 7 is removed, so 8 and 7 remain. Removing all equal entries would
    // leave just 8.
    EXPECT_EQ(board->Data().AssetMasterIDs, QStringList({otherAssetID, assetID}))
        << "not only the first entry was removed";
}

TEST_F(TermBoardBriefCommandsTest, ABatchCanBeCreatedForTheMediaTypeThatABriefWants) {
    using enum BriefGridCommand;
    constexpr qint64 MayUploadAllTypes = 0x1E;
    // The role flags are set before the commands are queried. The video command is allowed with
    // them, so it is the brief that rules out photos.
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = MayUploadAllTypes; });
    const auto briefForVideos = AddBrief([](BriefFields& f) {
        f.Set(BriefFlag::IsVideo, true);
        // The brief has to be open still. If it had ended, the command would show an alert instead
        // of the dialog, as the next test checks.
        f.ExpiresAt = DateTime::Now().AddDays(1);
    });
    EXPECT_FALSE(BriefGrid::CommandAllow(CreatePhotoBatch, {briefForVideos}).IsAllowed);
    EXPECT_TRUE(BriefGrid::CommandAllow(CreateVideoBatch, {briefForVideos}).IsAllowed);
    // Even the same brief twice is refused, so the command needs exactly one entry.
    EXPECT_FALSE(BriefGrid::CommandAllow(CreateVideoBatch, {briefForVideos, briefForVideos}).IsAllowed);
    // All three commands are run, including the disabled ones. Only the video command may open a
    // dialog, so each of them has to check the type itself.
    for (const auto command : {CreatePhotoBatch, CreateVideoBatch, CreateIllustrationBatch})
        BriefGrid::CommandExec(command, {briefForVideos});
    EXPECT_EQ(Platform().briefBatches, (std::vector{std::pair(briefForVideos, MediaType::Video)}))
        << "not only the dialog for a batch of videos has opened";
}

TEST_F(TermBoardBriefCommandsTest, AnAlertSaysThatABriefHasEnded) {
    constexpr qint64 MayUploadAllTypes = 0x1E;
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = MayUploadAllTypes; });
    // A date in the past. The brief has ended no matter when the test runs.
    const DateTime end(2020, 3, 9);
    const auto brief = AddBrief([&](BriefFields& f) { f.ExpiresAt = end; });
    BriefGrid::CommandExec(BriefGridCommand::CreateIllustrationBatch, {brief});
    // The expected text is built with the same phrase and date function that the program offers,
    // so the test doesn't depend on how a date is written.
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::ThisBriefEndedOn, Util::GetSmartDateString(end))));
    EXPECT_TRUE(Platform().briefBatches.empty()) << "the dialog for a new batch has opened";
}

TEST_F(TermBoardBriefCommandsTest, TheInterestCommandsAreEnabledIfTheyWouldChangeABrief) {
    using enum BriefGridCommand;
    const auto interesting = AddBrief([](BriefFields& f) { f.Set(BriefFlag::Interested, true); });
    const auto ordinary = AddBrief([](BriefFields&) {});

    // A command is enabled if at least one selected brief would change. With both briefs selected,
    // each command has one to change, so both are enabled. With a single brief, just one of them
    // is.
    const struct {
        const char* label;
        BriefGrid::Selection briefs;
        bool allowsInterested, allowsNotInterested;
    } cases[] = {
        {.label = "no brief", .briefs = {}, .allowsInterested = false, .allowsNotInterested = false},
        {.label = "an interesting brief",
         .briefs = {interesting},
         .allowsInterested = false,
         .allowsNotInterested = true},
        {.label = "an ordinary brief", .briefs = {ordinary}, .allowsInterested = true, .allowsNotInterested = false},
        {.label = "both", .briefs = {interesting, ordinary}, .allowsInterested = true, .allowsNotInterested = true},
    };

    for (const auto& [label, briefs, allowsInterested, allowsNotInterested] : cases) {
        EXPECT_EQ(BriefGrid::CommandAllow(Interested, briefs).IsAllowed, allowsInterested) << label;
        EXPECT_EQ(BriefGrid::CommandAllow(NotInterested, briefs).IsAllowed, allowsNotInterested) << label;
    }
}

TEST_F(TermBoardBriefCommandsTest, TheInterestCommandsChangeAllSelectedBriefs) {
    using enum BriefGridCommand;
    const auto interesting = AddBrief([](BriefFields& f) { f.Set(BriefFlag::Interested, true); });
    const auto ordinary = AddBrief([](BriefFields&) {});
    // One of the briefs already has the flag, so this shows that the command sets it and doesn't
    // toggle it. If both commands toggled, the first would clear the flag of the interesting brief
    // and the second would set it again, and the last check would fail.
    BriefGrid::CommandExec(Interested, {interesting, ordinary});
    EXPECT_TRUE(ordinary->Is(BriefFlag::Interested));
    BriefGrid::CommandExec(NotInterested, {interesting, ordinary});
    EXPECT_FALSE(interesting->Is(BriefFlag::Interested));
}

TEST_F(TermBoardBriefCommandsTest, ThePortalsPageOpensForASingleBrief) {
    using enum BriefGridCommand;
    const auto brief = AddBrief([](BriefFields& f) { f.KRTID = "b 1"; });
    const auto other = AddBrief([](BriefFields&) {});
    // Two briefs are too many, although one of them has an ID on the portal.
    EXPECT_FALSE(BriefGrid::CommandAllow(ViewOnKRTSite, {brief, other}).IsAllowed);
    BriefGrid::CommandExec(ViewOnKRTSite, {brief});
    // The space in the ID becomes %20. If no address was opened, value(0) returns an empty text,
    // so the check fails without reading past the end of the list.
    EXPECT_TRUE(Platform().openedAddresses.value(0).endsWith("/briefs/b%201"));
}

TEST_F(TermBoardBriefCommandsTest, BriefsAreDeletedAfterAQuestion) {
    using enum BriefGridCommand;
    const BriefGrid::Selection briefs = {AddBrief([](BriefFields&) {}), AddBrief([](BriefFields&) {})};
    EXPECT_EQ(BriefGrid::CommandAllow(Delete, briefs).Title, "Delete 2 Items…");
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    // The question speaks of items and not of briefs. The briefs have to be gone when the command
    // returns, as nothing waits for them here.
    BriefGrid::CommandExec(Delete, briefs);
    EXPECT_EQ(Platform().questions, QStringList("Do you want to delete these 2 items?"));
    EXPECT_EQ(Dbs::Briefs().Count(), 0);
}

TEST_F(TermBoardBriefCommandsTest, BriefsWithEqualTitlesAreSortedByTheirPortalIDs) {
    // Neither brief has a title.
    const auto a = AddBrief([](BriefFields& f) { f.KRTID = "a"; }), b = AddBrief([](BriefFields& f) { f.KRTID = "b"; });
    // Compare returns a negative number if its first argument comes first.
    EXPECT_LT(BriefSort(Ascending, u"Title").Compare(*a, *b), 0);
    // The ID that decides between equal titles is reversed, too.
    EXPECT_GT(BriefSort(Descending, u"Title").Compare(*a, *b), 0);
    // Names of columns are case-sensitive, so "title" is not "Title". For an unknown column even
    // the portal IDs aren't compared, and all briefs are equal.
    const QStringView noSuchColumn = u"title";
    EXPECT_EQ(BriefSort(Ascending, noSuchColumn).Compare(*a, *b), 0)
        << "the briefs are sorted, although the list has no such column";
}

TEST_F(TermBoardBriefCommandsTest, TheColumnWithTheNumbersOfBriefsIsNotSortedAsText) {
    // As texts, "10" would come before "9".
    const auto nine = AddBrief([](BriefFields& f) { f.MEID = "9"; }),
               ten = AddBrief([](BriefFields& f) { f.MEID = "10"; });
    // Compare returns a negative number if its first argument comes first.
    EXPECT_LT(BriefSort(Ascending, u"MEID").Compare(*nine, *ten), 0);
}

TEST_F(TermBoardBriefCommandsTest, BoardsThatTheAgencysSiteLacksComeFirstAndAreSortedByTheirOwnIDs) {
    // The two local boards have equal, empty APIIDs, so something else has to decide between them.
    const auto local = AddBoard(/*apiID*/ {}), otherLocal = AddBoard(/*apiID*/ {}), onSite = AddBoard(/*apiID*/ "7");
    // Compare returns a negative number if its first argument comes first.
    const BoardSort sort(Ascending, u"APIID");
    EXPECT_LT(sort.Compare(*local, *onSite), 0);
    // The IDs of the boards aren't known in advance, so the expected sign is worked out from them.
    // Unlike the check above, this one demands exactly -1 or 1.
    EXPECT_EQ(sort.Compare(*local, *otherLocal), local->ID() < otherLocal->ID() ? -1 : 1);
}

TEST_F(TermBoardBriefCommandsTest, TermsCanBeCopiedToTheClipboard) {
    const auto term = Dbs::Terms().FindOrAddTerm("heron");
    // The title states how many terms are selected.
    EXPECT_EQ(TermGrid::CommandAllow(TermGridCommand::Copy, {term}).Title, "Copy (1 selected)");
    EXPECT_FALSE(TermGrid::CommandAllow(TermGridCommand::Copy, {}).IsAllowed);
    TermGrid::CommandExec(TermGridCommand::Copy, {term});
    // The text may reach the clipboard only after CommandExec has returned, so the test waits for
    // it. It looks for the word anywhere in the text and leaves the format open.
    EXPECT_TRUE(RunUntil([&] { return Platform().clipboard.contains("heron"); }));
}

TEST_F(TermBoardBriefCommandsTest, BoardsCanBeCopiedToTheClipboard) {
    const auto board = AddBoard("1");
    // The name is set after the board was added, so the copied text has to come from the current
    // values.
    board->Change([](BoardFields& f) { f.Name = "Wetlands"; });
    BoardGrid::CommandExec(BoardGridCommand::Copy, {board});
    EXPECT_TRUE(RunUntil([&] { return Platform().clipboard.contains("Wetlands"); }));
}

} // namespace

} // namespace Velmora
