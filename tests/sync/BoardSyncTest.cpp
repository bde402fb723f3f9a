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

    static QJsonObject BoardWith(const QString& id, const QString& asset, const QString& changed = "2020-01-01") {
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

    /// How many requests it took.
    int SyncCounting() {
        const int before = agency_.CountRequests("images/");
        EXPECT_TRUE(Sync());
        return agency_.CountRequests("images/") - before;
    }

    static QStringList AssetsOn(const QString& id) { return Dbs::Boards().GetForAPIID(id)->Data().AssetMasterIDs; }
};

} // namespace

TEST_F(BoardSyncTest, OnlyNewAndChangedBoardsAreFetched) {
    QList<QJsonObject> boards;
    for (int i = 0; i < 120; ++i)
        boards << BoardWith(QString::number(i), "a");
    Serve(boards);
    EXPECT_EQ(SyncCounting(), 2 + 120);
    EXPECT_EQ(Dbs::Boards().GetForAPIID("119")->Data().Source, BoardSource::Quarrin);
    EXPECT_EQ(AssetsOn("119"), QStringList{"a"});
    EXPECT_TRUE(Dbs::Admin().Data().BoardsSyncedOn);

    EXPECT_EQ(SyncCounting(), 2);

    boards[110] = BoardWith("110", "b", "2022-01-01");
    boards[1] = BoardWith("other", "c");
    boards[1]["board_relationship"] = "invited";
    Serve(boards);
    EXPECT_EQ(SyncCounting(), 2 + 1);
    EXPECT_EQ(AssetsOn("110"), QStringList{"b"});
    EXPECT_EQ(Dbs::Boards().Count(), 120) << "none is removed, and that of somebody else is not taken";
}

TEST_F(BoardSyncTest, ABoardWhoseAssetsDidNotArriveIsRequestedAgain) {
    Serve({BoardWith("1", "a")});
    ASSERT_TRUE(Sync());
    Dbs::Admin().Change([](AdminFields& f) { f.BoardsSyncedOn.reset(); });
    for (const QString path : {"images/boards", "images/boards/1"})
        for (const AgencyAnswer& bad : BadAnswers()) {
            Serve({BoardWith("1", "b", "2022-01-01")});
            agency_.SetAnswer(path, bad);
            TakeHistory();
            EXPECT_FALSE(Sync());
            EXPECT_TRUE(HasErrorInTakenHistory());
            ASSERT_TRUE(Dbs::Boards().GetForAPIID("1"));
            EXPECT_EQ(AssetsOn("1"), QStringList{"a"});
        }
    EXPECT_FALSE(Dbs::Admin().Data().BoardsSyncedOn);

    Serve({BoardWith("1", "b", "2022-01-01")});
    ASSERT_TRUE(Sync());
    EXPECT_EQ(AssetsOn("1"), QStringList{"b"});
}

TEST_F(BoardSyncTest, AnAssetThatTheUserRemovedFromABoardComesBackWithTheNextSync) {
    Serve({BoardWith("1", "a")});
    ASSERT_TRUE(Sync());
    Dbs::Boards().GetForAPIID("1")->RemoveAsset("a");
    ASSERT_TRUE(Sync());
    EXPECT_EQ(AssetsOn("1"), QStringList{"a"});
}

TEST_F(BoardSyncTest, ABoardThatIsDeletedDuringASyncStaysDeleted) {
    Serve({BoardWith("1", "a")});
    AgencyAnswer late = MakeJsonAnswer(BoardWith("1", "a"));
    late.delivery = AgencyAnswer::Delivery::HeldBack;
    agency_.SetAnswer("images/boards/1", late);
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
