#include "StandIn/SampleRoyalties.h"
#include "StandIn/services/SimulatedAccounting.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedImageAPI.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "operations/Macro_AddStatements.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/Macro_GetRecentActivity.h"
#include "sync/SyncTest.h"

#include <QFile>

namespace Velmora {

namespace {

using testing::IsEmpty;

/// Syncs of a Quarrin account while the services show all unusual behavior that they are known for.
class UnusualServicesTest : public SyncTest {
protected:
    UnusualServicesTest() {
        StartWithNewAccount(AgencySite::Quarrin);
        agency_->GetService<SimulatedImageAPI>()->options = {.addsEmptyListOfOtherKind = true,
                                                             .sendsDatesWithOffset = true,
                                                             .sortsBoardsByName = true,
                                                             .countsWithdrawnWorks = true};
        agency_->GetService<SimulatedBriefFeeds>()->options.omitsIDs = true;
        agency_->GetService<SimulatedAccounting>()->options = {.padsContractIDs = true, .omitsTypeColumns = true};
        GetPortal()->options.sendsLongPages = true;
        EnableFlags({AdminFlag::SyncPortfolio, AdminFlag::SyncBoards});
        Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, SimulatedTokenService::User,
                                    SimulatedTokenService::Password);
    }

    QString Publish(PublishedWork work) {
        work.site = AgencySite::Quarrin;
        return agency_->GetService<SimulatedLibrary>()->Publish(std::move(work));
    }

    void AddBoard(const QString& name, const QStringList& masterIDs) {
        agency_->GetService<SimulatedLibrary>()->Add(
            {.brand = AgencySite::Quarrin, .user = SimulatedTokenService::User, .name = name, .masterIDs = masterIDs});
    }

    /// Publishes this many videos, which the catalogue lacks.
    std::vector<PublishedWork> PublishVideos(int count) {
        std::vector<PublishedWork> videos;
        for (int day = 1; day <= count; ++day) {
            PublishedWork video{.site = AgencySite::Quarrin,
                                .isVideo = true,
                                .created = QDateTime(QDate(2020, 6, day), {}, Qt::UTC),
                                .submitted = QDateTime(QDate(2020, 7, 1), {}, Qt::UTC)};
            video.masterID = Publish(video);
            videos.push_back(video);
        }
        return videos;
    }

    /// Imports a royalty statement with sales of these assets. It has no column for the type of an asset, since
    /// `omitsTypeColumns` is on.
    void ImportStatement(const std::vector<PublishedWork>& soldWorks) {
        QFile file(GetTempPath("royalties.txt"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(MakeRoyaltyStatement(agency_->GetService<SimulatedAccounting>().service,
                                        GetPortal()->Account(AgencySite::Quarrin), soldWorks, {2020, 11, 1}));
        file.close();
        WaitFor(Macros::AddStatements().ImportAsync({file.fileName()}));
        ASSERT_GT(Dbs::Sales().Count(), 0);
    }
};

} // namespace

TEST_F(UnusualServicesTest, VideosAreImportedFromSalesThatDoNotSayWhatWasSold) {
    // The catalogue is empty, so the import takes the IDs of the assets from the user's royalty statement. The
    // statement doesn't say that they are videos. So the import first looks for photos with these IDs, and then for
    // videos.
    constexpr int VideoCount = 10;
    const std::vector<PublishedWork> videos = PublishVideos(VideoCount);
    ImportStatement(videos);
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    ASSERT_EQ(Dbs::Assets().Count(), VideoCount);
    for (const PublishedWork& video : videos) {
        const auto asset = Dbs::Assets().GetForMasterID(video.masterID);
        ASSERT_TRUE(asset && asset->PublishedQUARRIN() && asset->Type() == AssetType::Video);
        EXPECT_EQ(asset->ShootDate()->Date(), video.created.date());
    }
    EXPECT_THAT(Macros::GetPortfolio().LastFindings().NotOnWebsiteIDs, IsEmpty())
        << "the import thinks that these assets are no longer on sale";

    Sync();
    // The history of this sync has an entry for each portfolio asset that it has added or updated.
    EXPECT_THAT(GetHistory().filter("portfolio asset "), IsEmpty()) << "the second sync updated the videos again";
    EXPECT_EQ(std::ranges::count_if(Dbs::Assets(), &Asset::PublishedQUARRIN), VideoCount);
}

TEST_F(UnusualServicesTest, ABoardWithAWithdrawnAssetIsNotUpdatedByEachSync) {
    // The site counts the withdrawn asset, but doesn't return it with the board. So the board always seems to lack an
    // asset.
    const QString photo = Publish({}), withdrawn = Publish({});
    AddBoard("Sea", {photo, withdrawn});
    agency_->GetService<SimulatedLibrary>()->Withdraw(withdrawn);
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    ASSERT_EQ(Dbs::Boards().Count(), 1);
    EXPECT_EQ((*Dbs::Boards().begin())->Data().AssetMasterIDs, QStringList{photo});

    clock_.Advance(60'000);
    Sync();
    EXPECT_THAT(GetHistory().filter("Updated board"), IsEmpty());
}

TEST_F(UnusualServicesTest, AChangedBoardIsFoundOnTheLastPage) {
    // The site lists 100 boards a page, sorted by their names. So the changed board doesn't come first.
    constexpr int BoardCount = 103;
    const QString oldPhoto = Publish({}), newPhoto = Publish({});
    for (int i = 0; i < BoardCount; ++i)
        AddBoard(QString::number(100 + i), {oldPhoto});
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    ASSERT_EQ(Dbs::Boards().Count(), BoardCount);

    clock_.Advance(60'000);
    const QString changedID = agency_->RunWithLockedService<SimulatedLibrary>([&](SimulatedLibrary& library) {
        LibraryBoard& last = library.boards.back();
        last.masterIDs = {oldPhoto, newPhoto};
        last.updated = GetCurrentUtcTime();
        return last.id;
    });
    Sync();
    EXPECT_EQ(GetHistory().filter("Updated board").size(), 1);
    EXPECT_EQ(Dbs::Boards().GetForAPIID(changedID)->LocalAssetCount(), 2);
}

TEST_F(UnusualServicesTest, BriefsWithoutIDsAreAddedOnlyOnce) {
    // The agency's list of briefs is a JSON object with the ID of each brief as its key. The briefs themselves may lack
    // their IDs. Then the program must recognize them by the keys.
    ASSERT_TRUE(agency_->GetService<SimulatedBriefFeeds>()->options.omitsIDs);
    agency_->GetService<SimulatedBriefFeeds>()->Add({.title = "Sea"});
    agency_->GetService<SimulatedBriefFeeds>()->Add({.title = "Hills"});
    Sync();
    EXPECT_EQ(Dbs::Briefs().Count(), 2);
    Sync();
    EXPECT_EQ(Dbs::Briefs().Count(), 2) << "the second sync added the briefs again";
}

TEST_F(UnusualServicesTest, RecentViewsAreReadEvenIfTheSignInLeadsToAVeryLongPage) {
    // The program reads the views on the portal's web site, where it signs in like a browser. The site then sends its
    // home page. Here this page is longer than the program accepts for other answers. It must not make the sign-in
    // fail.
    GetPortal()->options.sendsLongPages = true;
    GetPortal()->AddSampleBatches(AgencySite::Quarrin, 1, 1, Verdict::Accept);
    Sync();
    GetPortal()->Contribution(ContributionID(0)).views = 12;
    Macro operation;
    // Don't let the clock skip pauses here: it would jump to the time-out of the sign-in at the portal's web site.
    WaitFor(Macros::GetRecentActivity().GetAsync({&operation}));
    WaitForSync();
    EXPECT_EQ(AssetAt(0)->RecentViews(), 12);
}

} // namespace Velmora
