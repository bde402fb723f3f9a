#include "agency/Boards.h"
#include "sync/ServiceStepTest.h"
#include "sync/SyncBoards.h"

namespace Velmora {

namespace {

class BoardSyncTest : public ServiceStepTest {
protected:
    BoardSyncTest() {
        Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "ann", "secret");
        AnswerTokenRequests();
    }

    static QJsonObject MakeBoard(const QString& id, const QString& asset, const QString& changed = "2020-01-01") {
        return {{"id", id},
                {"name", "Board " + id},
                {"asset_count", 1},
                {"date_last_updated", changed + "T00:00:00Z"},
                {"assets", QJsonArray{QJsonObject{{"id", asset}}}}};
    }

    void Serve(const QList<QJsonObject>& boards) {
        agency_.SetAnswer("images/boards", [boards](const AgencyRequest& request) {
            for (const QJsonObject& board : boards)
                if (request.path == "images/boards/" + board["id"].toString())
                    return MakeJsonAnswer(board);
            QJsonArray page;
            for (QJsonObject board : boards.mid((request.query.queryItemValue("page").toInt() - 1) * 100, 100)) {
                board.remove("assets");
                page << board;
            }
            return MakeJsonAnswer({{"board_count", boards.size()}, {"boards", page}});
        });
    }

    bool Sync(BoardSource source = BoardSource::Quarrin) {
        return WaitForSkippingPauses(SyncBoardsAsync(MakeSyncRun(), source, false));
    }

    int SyncAndCountRequests() {
        const int before = agency_.CountRequests("images/");
        EXPECT_TRUE(Sync());
        return agency_.CountRequests("images/") - before;
    }

    static QStringList AssetsOn(const QString& id) { return Dbs::Boards().GetForAPIID(id)->Data().AssetMasterIDs; }
};

} // namespace

TEST_F(BoardSyncTest, OnlyNewAndChangedBoardsAreFetched) {
    // A page lists 100 boards, and each board takes one request for its assets.
    constexpr int BoardCount = 120, PageCount = 2;
    QList<QJsonObject> boards;
    for (int i = 0; i < BoardCount; ++i)
        boards << MakeBoard(QString::number(i), "a");
    Serve(boards);
    EXPECT_EQ(SyncAndCountRequests(), PageCount + BoardCount);
    EXPECT_EQ(Dbs::Boards().GetForAPIID("119")->Data().Source, BoardSource::Quarrin);
    EXPECT_EQ(AssetsOn("119"), QStringList{"a"});
    EXPECT_TRUE(Dbs::Admin().Data().BoardsSyncedOn);

    EXPECT_EQ(SyncAndCountRequests(), PageCount) << "the assets of unchanged boards were requested";

    boards[110] = MakeBoard("110", "b", "2022-01-01");
    boards[1] = MakeBoard("invited", "c");
    boards[1]["board_relationship"] = "invited";
    Serve(boards);
    EXPECT_EQ(SyncAndCountRequests(), PageCount + 1);
    EXPECT_EQ(AssetsOn("110"), QStringList{"b"});
    EXPECT_EQ(Dbs::Boards().Count(), BoardCount) << "a board was deleted, or somebody else's board was added";
}

TEST_F(BoardSyncTest, ABoardWhoseAssetsDidNotArriveIsRequestedAgain) {
    Serve({MakeBoard("1", "a")});
    ASSERT_TRUE(Sync());
    Dbs::Admin().Change([](AdminFields& f) { f.BoardsSyncedOn.reset(); });
    for (const QString path : {"images/boards", "images/boards/1"})
        for (const AgencyAnswer& badAnswer : BadAnswers()) {
            Serve({MakeBoard("1", "b", "2022-01-01")});
            agency_.SetAnswer(path, badAnswer);
            TakeHistory();
            EXPECT_FALSE(Sync());
            EXPECT_TRUE(HasErrorInTakenHistory());
            ASSERT_TRUE(Dbs::Boards().GetForAPIID("1"));
            EXPECT_EQ(AssetsOn("1"), QStringList{"a"});
        }
    EXPECT_FALSE(Dbs::Admin().Data().BoardsSyncedOn);

    Serve({MakeBoard("1", "b", "2022-01-01")});
    ASSERT_TRUE(Sync());
    EXPECT_EQ(AssetsOn("1"), QStringList{"b"});
}

TEST_F(BoardSyncTest, AnAssetThatTheUserRemovedFromABoardComesBackWithTheNextSync) {
    Serve({MakeBoard("1", "a")});
    ASSERT_TRUE(Sync());
    Dbs::Boards().GetForAPIID("1")->RemoveAsset("a");
    ASSERT_TRUE(Sync());
    EXPECT_EQ(AssetsOn("1"), QStringList{"a"});
}

TEST_F(BoardSyncTest, ABoardThatIsDeletedDuringASyncStaysDeleted) {
    Serve({MakeBoard("1", "a")});
    AgencyAnswer heldAnswer = MakeJsonAnswer(MakeBoard("1", "a"));
    heldAnswer.delivery = AgencyAnswer::Delivery::HeldBack;
    agency_.SetAnswer("images/boards/1", heldAnswer);
    auto sync = SyncBoardsAsync(MakeSyncRun(), BoardSource::Quarrin, false);
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("images/boards/1") == 1; }));
    Dbs::Boards().GetForAPIID("1")->Delete();
    agency_.SendHeldAnswers();
    EXPECT_TRUE(WaitForSkippingPauses(std::move(sync)));
    EXPECT_EQ(Dbs::Boards().Count(), 0);
}

TEST_F(BoardSyncTest, MissingSignInDetailsAreReportedOnlyForTheAccountsOwnSite) {
    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "", "");
    EXPECT_TRUE(Sync(BoardSource::Lumbre) && Sync(BoardSource::Quarrin));
    EXPECT_EQ(TakeHistory(), QStringList{"Quarrin: Signing in | There are no sign-in details for Quarrin."});
    EXPECT_EQ(agency_.CountRequests("auth/") + agency_.CountRequests("images/"), 0);
}

} // namespace Velmora
