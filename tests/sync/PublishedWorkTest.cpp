#include "StandIn/services/ImageAPI.h"
#include "StandIn/services/Library.h"
#include "agency/Sales.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/Macro_GetRecentActivity.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

/// Imports the portfolio and the recent activity from the stand-in, for an account of each site.
class PublishedWorkTest : public SyncTest, public testing::WithParamInterface<AgencySite> {
protected:
    PublishedWorkTest() {
        StartWithNewAccount(GetParam());
        EnableFlags({AdminFlag::SyncPortfolio});
        GetPortal()->AddSampleBatches(GetParam(), 1, SampleAssetCount, Verdict::Accept);
    }

    /// How many published assets the portal has at the beginning of each test.
    static constexpr int SampleAssetCount = 2;

    QString Publish(PublishedWork work) {
        work.site = GetParam();
        return agency_->GetService<Library>()->Publish(work);
    }

    static std::shared_ptr<Asset> FindAsset(const QString& masterID) { return Dbs::Assets().GetForMasterID(masterID); }

    static bool IsOnSale(const QString& masterID) {
        const auto asset = FindAsset(masterID);
        return asset && (GetParam() == AgencySite::Lumbre ? asset->PublishedLUMBRE() : asset->PublishedQUARRIN());
    }

    static std::vector<AssetFields> CopyAssets() {
        std::vector<AssetFields> all;
        for (const auto& asset : Dbs::Assets())
            all.push_back(asset->Data());
        return all;
    }
};

} // namespace

TEST_P(PublishedWorkTest, PublishedAssetsAreImportedWithPicturesAndMarkedWhenTheyAreWithdrawn) {
    const QString photo = Publish({.isReleased = true, .title = "Quay", .city = "Oslo", .keywords = {{"5", "sea"}}});
    const QString editorialVideo = Publish({.isVideo = true, .isEditorial = true, .title = "Parade"});
    const QString workOfSomebodyElse = Publish({.artist = "Somebody Else"});
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_EQ(Dbs::Assets().Count(), SampleAssetCount + 2);
    ASSERT_TRUE(IsOnSale(photo) && IsOnSale(editorialVideo) && IsOnSale(AssetAt(0)->MasterID())
                && !FindAsset(workOfSomebodyElse));
    EXPECT_EQ(FindAsset(photo)->Title() + ' ' + FindAsset(photo)->City(), "Quay Oslo");
    EXPECT_TRUE(FindAsset(photo)->HasRelease() && FindAsset(photo)->TermCount() == 1);
    EXPECT_EQ(FindAsset(editorialVideo)->Type(), AssetType::EditorialVideo);
    for (const QString& id : {photo, editorialVideo})
        EXPECT_TRUE(FindAsset(id)->ThumbsExist() && FindAsset(id)->HasThumbWithoutWatermark()) << qPrintable(id);

    // Both the portal and the image API return values for an asset. They must not overwrite each other's values in
    // each sync.
    const auto before = CopyAssets();
    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_TRUE(CopyAssets() == before);
    EXPECT_EQ(GetHistory().filter("portfolio asset "), QStringList());

    // The photo is withdrawn, and the search no longer finds the video.
    agency_->GetService<Library>()->Withdraw(photo);
    Publish(
        {.masterID = editorialVideo, .inSearchIndex = false, .isVideo = true, .isEditorial = true, .title = "Parade"});
    Sync();
    EXPECT_TRUE(!IsOnSale(photo) && FindAsset(photo)->PublishedValid() && IsOnSale(editorialVideo));
    EXPECT_EQ(Macros::GetPortfolio().LastFindings().NotOnWebsiteIDs, QStringList{photo});
    EXPECT_EQ(Macros::GetPortfolio().LastFindings().MissingInSearchIndexIDs, QStringList{editorialVideo});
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
    constexpr int AddedIndex = SampleAssetCount;
    GetPortal()->Review(ContributionID(AddedIndex), Verdict::Accept);
    // Now the asset is on sale, but the portal shows that only after a minute.
    Sync();
    EXPECT_EQ(AssetAt(AddedIndex)->Status(), AssetStatus::Submitted);
    clock_.Advance(60'000);
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_EQ(Dbs::Assets().Count(), SampleAssetCount + 1);
    EXPECT_TRUE(AssetAt(AddedIndex)->Status() == AssetStatus::Active && IsOnSale(AssetAt(AddedIndex)->MasterID()));
}

TEST_P(PublishedWorkTest, TheRecentActivityUpdatesViewsAndAddsMissingAssets) {
    Publish({.title = "Older"});
    Sync();
    GetPortal()->AddSampleBatches(GetParam(), 1, 1, Verdict::Accept);
    // The catalogue has the first of these assets, and lacks the second one.
    const QString knownID = ContributionID(0), missingID = ContributionID(SampleAssetCount);
    for (const QString& id : {knownID, missingID})
        GetPortal()->Contribution(id).views = 12;

    Macro operation;
    // Don't let the clock skip pauses here: it would jump to the time-out of the sign-in at the portal's web site.
    WaitFor(Macros::GetRecentActivity().GetAsync({&operation}));
    WaitForSync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_EQ(AssetAt(0)->RecentViews(), 12);
    const auto addedAsset = FindAsset(GetPortal()->Contribution(missingID).masterID);
    ASSERT_TRUE(addedAsset);
    EXPECT_TRUE(addedAsset->RecentViews() == 12 && addedAsset->TermCount() > 0 && addedAsset->ThumbsExist());

    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), SampleAssetCount + 2)
        << "the sync added an asset that the recent activity had added already";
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
