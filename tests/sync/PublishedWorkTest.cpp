#include "StandIn/services/ImageAPI.h"
#include "StandIn/services/Library.h"
#include "agency/Sales.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/Macro_GetRecentActivity.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

/// Portfolio and recent activity against the stand-in as it is, for an account of either site.
class PublishedWorkTest : public SyncTest, public testing::WithParamInterface<AgencySite> {
protected:
    PublishedWorkTest() {
        StartWithNewAccount(GetParam());
        EnableFlags({AdminFlag::SyncPortfolio});
        GetPortal()->AddSampleBatches(GetParam(), 1, 2, Verdict::Accept);
    }

    QString Publish(PublishedWork work) {
        work.site = GetParam();
        return agency_->GetService<Library>()->Publish(work);
    }

    static std::shared_ptr<Asset> Stored(const QString& masterID) { return Dbs::Assets().GetForMasterID(masterID); }

    static bool IsOnSale(const QString& masterID) {
        const auto asset = Stored(masterID);
        return asset && (GetParam() == AgencySite::Lumbre ? asset->PublishedLUMBRE() : asset->PublishedQUARRIN());
    }

    static std::vector<AssetFields> Catalogue() {
        std::vector<AssetFields> all;
        for (const auto& asset : Dbs::Assets())
            all.push_back(asset->Data());
        return all;
    }
};

} // namespace

TEST_P(PublishedWorkTest, PublishedAssetsAreImportedWithPicturesAndMarkedWhenTheyAreWithdrawn) {
    const QString photo = Publish({.isReleased = true, .title = "Quay", .city = "Oslo", .keywords = {{"5", "sea"}}});
    const QString news = Publish({.isVideo = true, .isEditorial = true, .title = "Parade"});
    const QString strangers = Publish({.artist = "Somebody Else"});
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_EQ(Dbs::Assets().Count(), 4);
    ASSERT_TRUE(IsOnSale(photo) && IsOnSale(news) && IsOnSale(AssetAt(0)->MasterID()) && !Stored(strangers));
    EXPECT_EQ(Stored(photo)->Title() + ' ' + Stored(photo)->City(), "Quay Oslo");
    EXPECT_TRUE(Stored(photo)->HasRelease() && Stored(photo)->TermCount() == 1);
    EXPECT_EQ(Stored(news)->Type(), AssetType::EditorialVideo);
    for (const QString& id : {photo, news})
        EXPECT_TRUE(Stored(id)->ThumbsExist() && Stored(id)->HasThumbWithoutWatermark()) << qPrintable(id);

    // Portal and image API both write to a contribution, and mustn't take turns at it.
    const auto before = Catalogue();
    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_TRUE(Catalogue() == before);
    EXPECT_EQ(GetHistory().filter("portfolio asset "), QStringList());

    agency_->GetService<Library>()->Withdraw(photo);
    Publish({.masterID = news, .inSearchIndex = false, .isVideo = true, .isEditorial = true, .title = "Parade"});
    Sync();
    EXPECT_TRUE(!IsOnSale(photo) && Stored(photo)->PublishedValid() && IsOnSale(news));
    EXPECT_EQ(Macros::GetPortfolio().LastFindings().NotOnWebsiteIDs, QStringList{photo});
    EXPECT_EQ(Macros::GetPortfolio().LastFindings().MissingInSearchIndexIDs, QStringList{news});
}

TEST_P(PublishedWorkTest, TheImportWorksEvenIfTheImageAPILeavesOutEmptyLists) {
    agency_->GetService<ImageAPI>()->options.omitsEmptyLists = true;
    const QString photo = Publish({.title = "Quay"});
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_TRUE(IsOnSale(photo));
}

TEST_P(PublishedWorkTest, AnAssetThatIsOnSaleBeforeThePortalSaysSoIsNotAddedTwice) {
    GetPortal()->options.assignsMasterIDOnPublication = true;
    GetPortal()->options.publicationDelaySeconds = 60;
    const bool isLumbre = GetParam() == AgencySite::Lumbre;
    PortalBatch batch{
        .site = GetParam(),
        .fields = {{"submission_name", "Coast"}, {"submission_type", isLumbre ? "lumbre_photo" : "photo"}}};
    batch.contributions.push_back({.state = State::AwaitingReview, .fields = {{"headline", "Quay"}}});
    GetPortal()->Add(batch);
    Sync();
    GetPortal()->Review(ContributionID(2), Verdict::Accept);
    Sync();
    EXPECT_EQ(AssetAt(2)->Status(), AssetStatus::Submitted);
    clock_.Advance(60'000);
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_EQ(Dbs::Assets().Count(), 3);
    EXPECT_TRUE(AssetAt(2)->Status() == AssetStatus::Active && IsOnSale(AssetAt(2)->MasterID()));
}

TEST_P(PublishedWorkTest, TheRecentActivityUpdatesViewsAndAddsMissingAssets) {
    Publish({.title = "Older"});
    Sync();
    GetPortal()->AddSampleBatches(GetParam(), 1, 1, Verdict::Accept);
    const QStringList contributions = {ContributionID(0), ContributionID(2)};
    for (const QString& id : contributions)
        GetPortal()->Contribution(id).views = 12;

    Macro operation;
    // With the clock at rest: it would jump to the time-out of the web site's sign-in.
    WaitFor(Macros::GetRecentActivity().GetAsync({&operation}));
    WaitForSync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_EQ(AssetAt(0)->RecentViews(), 12);
    const auto found = Stored(GetPortal()->Contribution(contributions[1]).masterID);
    ASSERT_TRUE(found);
    EXPECT_TRUE(found->RecentViews() == 12 && found->TermCount() > 0 && found->ThumbsExist());

    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 4) << "the portal's contribution is the asset that was found";
}

using WholePortfolioTest = SyncTest;

TEST_F(WholePortfolioTest, TheWholePortfolioStaysRequestedUntilASaleLeadsToTheArtistsName) {
    StartWithNewAccount(AgencySite::Quarrin);
    const QString sold = agency_->GetService<Library>()->Publish({.site = AgencySite::Quarrin, .title = "Quay"});
    agency_->GetService<Library>()->Publish({.site = AgencySite::Quarrin, .title = "Harbour"});
    EnableFlags({AdminFlag::ImportFullPortfolio});
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_TRUE(Dbs::Admin().Data().Flags.Is(AdminFlag::ImportFullPortfolio));

    const auto sale = std::make_shared<Sale>();
    sale->Change([&](SaleFields& f) { f.AssetMasterID = sold; });
    WaitFor(Dbs::Sales().Add({sale->SharedData()}));
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_FALSE(Dbs::Admin().Data().Flags.Is(AdminFlag::ImportFullPortfolio));
}

INSTANTIATE_TEST_SUITE_P(Sites, PublishedWorkTest, testing::Values(AgencySite::Lumbre, AgencySite::Quarrin),
                         [](const auto& info) { return info.param == AgencySite::Lumbre ? "Lumbre" : "Quarrin"; });

} // namespace Velmora
