#include "StandIn/SampleRoyalties.h"
#include "StandIn/services/Accounting.h"
#include "StandIn/services/BriefFeeds.h"
#include "StandIn/services/ImageAPI.h"
#include "StandIn/services/TokenService.h"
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
        agency_->GetService<ImageAPI>()->options = {.addsEmptyListOfOtherKind = true,
                                                    .sendsDatesWithOffset = true,
                                                    .sortsBoardsByName = true,
                                                    .countsWithdrawnWorks = true};
        agency_->GetService<BriefFeeds>()->options.omitsIDs = true;
        agency_->GetService<Accounting>()->options = {.padsContractIDs = true, .omitsTypeColumns = true};
        GetPortal()->options.sendsLongPages = true;
        EnableFlags({AdminFlag::SyncPortfolio, AdminFlag::SyncBoards});
        Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, TokenService::User, TokenService::Password);
    }

    QString Publish(PublishedWork work) {
        work.site = AgencySite::Quarrin;
        return agency_->GetService<Library>()->Publish(std::move(work));
    }

    LibraryBoard& AddBoard(const QString& name, const QStringList& masterIDs) {
        return agency_->GetService<Library>()->Add(
            {.brand = AgencySite::Quarrin, .user = TokenService::User, .name = name, .masterIDs = masterIDs});
    }
};

} // namespace

TEST_F(UnusualServicesTest, VideosAreImportedFromSalesThatDoNotSayWhatWasSold) {
    // The accounting service leaves out the column with the type of the asset (see omitsTypeColumns).
    std::vector<PublishedWork> clips;
    constexpr int VideoCount = 10;
    for (int day = 1; day <= VideoCount; ++day)
        clips.push_back({.site = AgencySite::Quarrin,
                         .isVideo = true,
                         .created = QDateTime(QDate(2020, 6, day), {}, Qt::UTC),
                         .submitted = QDateTime(QDate(2020, 7, 1), {}, Qt::UTC)});
    for (PublishedWork& clip : clips)
        clip.masterID = Publish(clip);
    QFile file(GetTempPath("royalties.txt"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(MakeRoyaltyStatement(agency_->GetService<Accounting>().service,
                                    GetPortal()->Account(AgencySite::Quarrin), clips, {2020, 11, 1}));
    file.close();
    WaitFor(Macros::AddStatements().ImportAsync({file.fileName()}));
    ASSERT_GT(Dbs::Sales().Count(), 0);

    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    ASSERT_EQ(Dbs::Assets().Count(), VideoCount);
    for (const PublishedWork& clip : clips) {
        const auto asset = Dbs::Assets().GetForMasterID(clip.masterID);
        ASSERT_TRUE(asset && asset->PublishedQUARRIN() && asset->Type() == AssetType::Video);
        EXPECT_EQ(asset->ShootDate()->Date(), clip.created.date());
    }
    EXPECT_THAT(Macros::GetPortfolio().LastFindings().NotOnWebsiteIDs, IsEmpty());
    Sync();
    EXPECT_THAT(GetHistory().filter("portfolio asset "), IsEmpty());
    EXPECT_EQ(std::ranges::count_if(Dbs::Assets(), &Asset::PublishedQUARRIN), VideoCount);
}

TEST_F(UnusualServicesTest, BoardsAndBriefsAreAddedOnceAndAChangedBoardIsFoundOnAnyPage) {
    const QString photo = Publish({});
    const QString withdrawn = Publish({});
    // More than the 100 boards of a page.
    constexpr int BoardCount = 103;
    for (int i = 0; i < BoardCount; ++i)
        AddBoard(QString::number(100 + i), {photo, withdrawn});
    agency_->GetService<Library>()->Withdraw(withdrawn);
    agency_->GetService<BriefFeeds>()->Add({.title = "Sea"});
    agency_->GetService<BriefFeeds>()->Add({.title = "Hills"});
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    ASSERT_EQ(Dbs::Boards().Count(), BoardCount);
    EXPECT_EQ(Dbs::Briefs().Count(), 2);
    EXPECT_TRUE(std::ranges::all_of(
        Dbs::Boards(), [&](const auto& board) { return board->Data().AssetMasterIDs == QStringList{photo}; }));

    clock_.Advance(60'000);
    Sync();
    EXPECT_THAT(GetHistory().filter("Updated board"), IsEmpty());

    {
        const auto library = agency_->GetService<Library>();
        library->boards.back().masterIDs = {withdrawn, photo, photo};
        library->boards.back().updated = AgencyNow();
    }
    Sync();
    EXPECT_EQ(GetHistory().filter("Updated board").size(), 1);
    EXPECT_EQ(Dbs::Boards().GetForAPIID(agency_->GetService<Library>()->boards.back().id)->LocalAssetCount(), 2);
    EXPECT_EQ(Dbs::Briefs().Count(), 2);
}

TEST_F(UnusualServicesTest, RecentViewsAreReadEvenIfTheSignInLeadsToAVeryLongPage) {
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
