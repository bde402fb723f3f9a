#include "agency/Boards.h"
#include "sync/ServiceStepTest.h"
#include "sync/SyncBoards.h"

namespace Velmora {

namespace {

/// Syncs of an account that belongs to the site Quarrin.
class BoardSyncTest : public ServiceStepTest {
protected:
    /// A board on Quarrin's web site, with a single asset.
    struct SiteBoard {
        QString id;
        QString assetID = "photo";
        QString changedOn = "2020-01-01";
        /// True if the board belongs to somebody else, who has invited the user to see it.
        bool isInvitation = false;
    };

    BoardSyncTest() {
        Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "ann", "secret");
        AnswerTokenRequests();
    }

    static QJsonObject MakeAnswer(const SiteBoard& board) {
        QJsonObject answer{{"id", board.id},
                           {"name", "Board " + board.id},
                           {"asset_count", 1},
                           {"date_last_updated", board.changedOn + "T00:00:00Z"},
                           {"assets", QJsonArray{QJsonObject{{"id", board.assetID}}}}};
        if (board.isInvitation)
            answer["board_relationship"] = "invited";
        return answer;
    }

    /// Makes the site answer with these boards. Its list has 100 boards a page and leaves out their assets, so the
    /// program requests the assets of each board separately.
    void SetBoardsOnSite(const QList<SiteBoard>& boards) {
        agency_.SetAnswer("images/boards", [boards](const AgencyRequest& request) {
            for (const SiteBoard& board : boards)
                if (request.path == "images/boards/" + board.id)
                    return MakeJsonAnswer(MakeAnswer(board));
            QJsonArray page;
            for (const SiteBoard& board : boards.mid((request.query.queryItemValue("page").toInt() - 1) * 100, 100)) {
                QJsonObject listed = MakeAnswer(board);
                listed.remove("assets");
                page << listed;
            }
            return MakeJsonAnswer({{"board_count", boards.size()}, {"boards", page}});
        });
    }

    /// Makes boards with the IDs "0", "1", "2" and so on.
    static QList<SiteBoard> MakeBoards(int count) {
        QList<SiteBoard> boards;
        for (int i = 0; i < count; ++i)
            boards << SiteBoard{.id = QString::number(i)};
        return boards;
    }

    bool Sync(BoardSource source = BoardSource::Quarrin) {
        return WaitForSkippingPauses(SyncBoardsAsync(MakeSyncRun(), source, false));
    }

    int SyncAndCountRequests() {
        const int before = agency_.CountRequests("images/");
        EXPECT_TRUE(Sync());
        return agency_.CountRequests("images/") - before;
    }

    static std::shared_ptr<Board> FindBoard(const QString& id) { return Dbs::Boards().GetForAPIID(id); }

    /// Returns the IDs of the assets that a board in the catalogue has.
    static QStringList GetAssetIDs(const QString& boardID) { return FindBoard(boardID)->Data().AssetMasterIDs; }
};

} // namespace

TEST_F(BoardSyncTest, TheFirstSyncAddsAllBoardsWithTheirAssets) {
    // The site lists 100 boards a page. The assets of each board take a request of their own.
    constexpr int BoardCount = 120, PageCount = 2;
    SetBoardsOnSite(MakeBoards(BoardCount));
    EXPECT_EQ(SyncAndCountRequests(), PageCount + BoardCount);
    EXPECT_EQ(Dbs::Boards().Count(), BoardCount);
    const QString lastID = "119";
    EXPECT_EQ(FindBoard(lastID)->Data().Source, BoardSource::Quarrin);
    EXPECT_EQ(GetAssetIDs(lastID), QStringList{"photo"});
    EXPECT_TRUE(Dbs::Admin().Data().BoardsSyncedOn) << "the program didn't store when it synced the boards";
}

TEST_F(BoardSyncTest, ALaterSyncRequestsOnlyTheAssetsOfChangedBoards) {
    // The site lists 100 boards a page. The assets of each board take a request of their own.
    constexpr int BoardCount = 120, PageCount = 2;
    QList<SiteBoard> boards = MakeBoards(BoardCount);
    SetBoardsOnSite(boards);
    ASSERT_TRUE(Sync());
    EXPECT_EQ(SyncAndCountRequests(), PageCount) << "the assets of unchanged boards were requested";

    boards[110] = {.id = "110", .assetID = "new photo", .changedOn = "2022-01-01"};
    SetBoardsOnSite(boards);
    EXPECT_EQ(SyncAndCountRequests(), PageCount + 1) << "not exactly one board was requested";
    EXPECT_EQ(GetAssetIDs("110"), QStringList{"new photo"});
}

TEST_F(BoardSyncTest, ABoardThatBelongsToSomebodyElseIsNotAdded) {
    SetBoardsOnSite({{.id = "own"}, {.id = "foreign", .isInvitation = true}});
    ASSERT_TRUE(Sync());
    EXPECT_TRUE(FindBoard("own"));
    EXPECT_FALSE(FindBoard("foreign"));
}

TEST_F(BoardSyncTest, ABoardThatTheSiteNoLongerListsStaysInTheCatalogue) {
    SetBoardsOnSite({{.id = "1"}, {.id = "2"}});
    ASSERT_TRUE(Sync());
    SetBoardsOnSite({{.id = "2"}});
    ASSERT_TRUE(Sync());
    EXPECT_TRUE(FindBoard("1"));
}

TEST_F(BoardSyncTest, AChangedBoardIsRequestedAgainIfItsAssetsDidNotArrive) {
    const SiteBoard oldBoard{.id = "1", .assetID = "old photo"};
    const SiteBoard changedBoard{.id = "1", .assetID = "new photo", .changedOn = "2022-01-01"};
    SetBoardsOnSite({oldBoard});
    ASSERT_TRUE(Sync());
    // Forget when this sync ran. A sync that fails must not store its own time.
    Dbs::Admin().Change([](AdminFields& f) { f.BoardsSyncedOn.reset(); });

    const QString listOfBoards = "images/boards", assetsOfBoard = "images/boards/1";
    for (const QString& failingRequest : {listOfBoards, assetsOfBoard})
        for (const auto& [label, badAnswer] : MakeBadAnswers()) {
            SCOPED_TRACE(failingRequest.toStdString() + ": " + label);
            SetBoardsOnSite({changedBoard});
            agency_.SetAnswer(failingRequest, badAnswer);
            Dbs::History().Clear();
            EXPECT_FALSE(Sync());
            EXPECT_TRUE(HasNewErrorInHistory());
            ASSERT_TRUE(FindBoard("1")) << "the failed sync deleted the board";
            EXPECT_EQ(GetAssetIDs("1"), QStringList{"old photo"});
        }
    EXPECT_FALSE(Dbs::Admin().Data().BoardsSyncedOn) << "a failed sync counts as successful";

    SetBoardsOnSite({changedBoard});
    ASSERT_TRUE(Sync());
    EXPECT_EQ(GetAssetIDs("1"), QStringList{"new photo"});
}

TEST_F(BoardSyncTest, AnAssetThatTheUserRemovedFromABoardComesBackWithTheNextSync) {
    // The program removes the asset only from its own copy of the board, not from the board on the site.
    SetBoardsOnSite({{.id = "1", .assetID = "photo"}});
    ASSERT_TRUE(Sync());
    FindBoard("1")->RemoveAsset("photo");
    ASSERT_TRUE(Sync());
    EXPECT_EQ(GetAssetIDs("1"), QStringList{"photo"});
}

TEST_F(BoardSyncTest, ABoardThatTheUserDeletesDuringASyncStaysDeleted) {
    const SiteBoard board{.id = "1"};
    SetBoardsOnSite({board});
    // Hold back the answer with the board's assets until the user has deleted the board.
    AgencyAnswer heldAnswer = MakeJsonAnswer(MakeAnswer(board));
    heldAnswer.delivery = AgencyAnswer::Delivery::HeldBack;
    agency_.SetAnswer("images/boards/1", heldAnswer);
    auto sync = SyncBoardsAsync(MakeSyncRun(), BoardSource::Quarrin, false);
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("images/boards/1") == 1; }));
    FindBoard("1")->Delete();
    agency_.SendHeldAnswers();
    EXPECT_TRUE(WaitForSkippingPauses(std::move(sync)));
    EXPECT_EQ(Dbs::Boards().Count(), 0) << "the late answer brought the board back";
}

TEST_F(BoardSyncTest, MissingSignInDetailsAreReportedOnlyForTheAccountsOwnSite) {
    // This account belongs to Quarrin. It has no sign-in details for the boards of either site.
    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "", "");
    for (const BoardSource site : {BoardSource::Lumbre, BoardSource::Quarrin})
        EXPECT_TRUE(Sync(site)) << "the sync counts as failed, although it has nothing to get";
    EXPECT_EQ(GetNewHistory(), QStringList{"Quarrin: Signing in | There are no sign-in details for Quarrin."});
    EXPECT_EQ(agency_.CountRequests("auth/") + agency_.CountRequests("images/"), 0)
        << "the program sent a request without sign-in details";
}

} // namespace Velmora
