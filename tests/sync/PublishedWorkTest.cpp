#include "StandIn/services/SimulatedImageAPI.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "agency/Sales.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/Macro_GetRecentActivity.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

/// Imports the portfolio, which means the user's published assets, and the recent activity. Each test runs for an
/// account of each site.
class PublishedWorkTest : public SyncTest, public testing::WithParamInterface<AgencySite> {
protected:
    PublishedWorkTest() {
        StartWithNewAccount(GetParam());
        EnableFlags({AdminFlag::SyncPortfolio});
        GetPortal()->AddSampleBatches(GetParam(), 1, SampleAssetCount, Verdict::Accept);
    }

    /// How many published assets the portal has at the beginning of each test.
    static constexpr int SampleAssetCount = 2;

    /// Publishes another asset that was uploaded through the portal. Returns the ID of its contribution, which is the
    /// portal's record of the asset.
    QString PublishThroughPortal() {
        GetPortal()->AddSampleBatches(GetParam(), 1, 1, Verdict::Accept);
        return GetPortal()->Contributions().back().id;
    }

    /// Publishes an asset that was never uploaded through the portal, so only the agency's other services know it.
    /// Returns its master ID, by which these services know it.
    QString Publish(PublishedWork work) {
        work.site = GetParam();
        return agency_->GetService<SimulatedLibrary>()->Publish(work);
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

    /// Adds a photo to the portal that its reviewers haven't seen yet.
    void AddPhotoInReview() {
        const bool isLumbre = GetParam() == AgencySite::Lumbre;
        PortalBatch batch{
            .site = GetParam(),
            .fields = {{"submission_name", "Coast"}, {"submission_type", isLumbre ? "lumbre_photo" : "photo"}}};
        batch.contributions.push_back({.state = InReview, .fields = {{"headline", "Quay"}}});
        GetPortal()->Add(batch);
    }

    /// Reads the list of assets that were viewed lately from the portal's web site.
    void GetRecentActivity() {
        Macro operation;
        // Don't let the clock skip pauses here: it would jump to the time-out of the sign-in at the web site.
        WaitFor(Macros::GetRecentActivity().GetAsync({&operation}));
        WaitForSync();
        EXPECT_EQ(GetFailures().join('\n'), "");
    }
};

} // namespace

TEST_P(PublishedWorkTest, PublishedAssetsOfTheUserAreImportedWithTheirPictures) {
    const QString photo = Publish({.isReleased = true, .title = "Quay", .city = "Oslo", .keywords = {{"5", "sea"}}});
    const QString editorialVideo = Publish({.isVideo = true, .isEditorial = true, .title = "Parade"});
    const QString workOfSomebodyElse = Publish({.artist = "Somebody Else"});
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    constexpr int PhotoAndVideo = 2;
    EXPECT_EQ(Dbs::Assets().Count(), SampleAssetCount + PhotoAndVideo);
    ASSERT_TRUE(IsOnSale(photo));
    ASSERT_TRUE(IsOnSale(editorialVideo));
    EXPECT_TRUE(IsOnSale(AssetAt(0)->MasterID())) << "an asset from the portal is not marked as published";
    EXPECT_FALSE(FindAsset(workOfSomebodyElse));
    for (const QString& id : {photo, editorialVideo})
        EXPECT_TRUE(FindAsset(id)->ThumbsExist() && FindAsset(id)->HasThumbWithoutWatermark()) << qPrintable(id);

    EXPECT_EQ(FindAsset(photo)->Title(), "Quay");
    EXPECT_EQ(FindAsset(photo)->City(), "Oslo");
    EXPECT_TRUE(FindAsset(photo)->HasRelease());
    EXPECT_EQ(FindAsset(photo)->TermCount(), 1);
    EXPECT_EQ(FindAsset(editorialVideo)->Type(), AssetType::EditorialVideo);
}

TEST_P(PublishedWorkTest, ASyncThatReadsEverythingAgainChangesNoAsset) {
    // Both the portal and the image API return values for an asset. They must not overwrite each other's values in
    // each sync.
    Publish({.isReleased = true, .title = "Quay", .city = "Oslo", .keywords = {{"5", "sea"}}});
    Publish({.isVideo = true, .isEditorial = true, .title = "Parade"});
    Sync();
    const auto before = CopyAssets();
    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_TRUE(CopyAssets() == before);
    EXPECT_EQ(GetHistory().filter("portfolio asset "), QStringList());
}

TEST_P(PublishedWorkTest, AWithdrawnAssetIsNoLongerMarkedAsPublished) {
    const QString photo = Publish({.title = "Quay"});
    Sync();
    ASSERT_TRUE(IsOnSale(photo));
    agency_->GetService<SimulatedLibrary>()->Withdraw(photo);
    Sync();
    EXPECT_FALSE(IsOnSale(photo));
    EXPECT_TRUE(FindAsset(photo)->PublishedValid()) << "the program doesn't know whether the photo is published";
    EXPECT_EQ(Macros::GetPortfolio().LastFindings().NotOnWebsiteIDs, QStringList{photo});
}

TEST_P(PublishedWorkTest, AnAssetThatCustomersCannotFindIsListedAsMissingFromTheSearchIndex) {
    // At first, the agency's search finds the video, and so the import adds it to the catalogue.
    PublishedWork video{.isVideo = true, .isEditorial = true, .title = "Parade"};
    video.masterID = Publish(video);
    Sync();
    // Now the video is still on sale, but the search doesn't find it any more.
    video.inSearchIndex = false;
    Publish(video);
    Sync();
    EXPECT_TRUE(IsOnSale(video.masterID));
    EXPECT_EQ(Macros::GetPortfolio().LastFindings().MissingInSearchIndexIDs, QStringList{video.masterID});
}

TEST_P(PublishedWorkTest, TheImportWorksEvenIfTheImageAPILeavesOutEmptyLists) {
    agency_->GetService<SimulatedImageAPI>()->options.omitsEmptyLists = true;
    const QString photo = Publish({.title = "Quay"});
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_TRUE(IsOnSale(photo));
}

TEST_P(PublishedWorkTest, AnAssetThatIsOnSaleBeforeThePortalSaysSoIsNotAddedTwice) {
    // The image API immediately lists the asset under its master ID. The portal shows this ID only a minute later.
    // Until then, the program can't see that both mean the same asset.
    constexpr int DelaySeconds = 60;
    GetPortal()->options.publicationDelaySeconds = DelaySeconds;
    GetPortal()->options.assignsMasterIDOnPublication = true;
    // The portal has some sample assets, and then gets this photo.
    constexpr int NewIndex = SampleAssetCount;
    AddPhotoInReview();
    Sync();
    GetPortal()->Review(ContributionID(NewIndex), Verdict::Accept);
    Sync();
    EXPECT_EQ(AssetAt(NewIndex)->Status(), AssetStatus::Submitted);

    clock_.Advance(DelaySeconds * 1000);
    Sync();
    EXPECT_EQ(GetFailures().join('\n'), "");
    EXPECT_EQ(Dbs::Assets().Count(), SampleAssetCount + 1);
    EXPECT_EQ(AssetAt(NewIndex)->Status(), AssetStatus::Active);
    EXPECT_TRUE(IsOnSale(AssetAt(NewIndex)->MasterID()));
}

TEST_P(PublishedWorkTest, TheRecentActivityUpdatesTheViewsOfAnAsset) {
    // The recent activity is a list on the portal's web site. It says how often customers have viewed an asset.
    Sync();
    GetPortal()->Contribution(ContributionID(0)).views = 12;
    GetRecentActivity();
    EXPECT_EQ(AssetAt(0)->RecentViews(), 12);
}

TEST_P(PublishedWorkTest, TheRecentActivityAddsAnAssetThatTheCatalogueLacks) {
    // The recent activity is a list of viewed assets on the portal's web site. The program adds assets from this list
    // only after a sync has imported all published assets, the portfolio. This older asset makes the sync do so.
    Publish({.title = "Older"});
    Sync();
    const int countBefore = int(Dbs::Assets().Count());

    // Another asset is published after the sync, and customers view it. The catalogue finds assets by their master ID,
    // which is the agency's own ID.
    const QString portalID = PublishThroughPortal();
    GetPortal()->Contribution(portalID).views = 12;
    GetRecentActivity();
    const auto added = FindAsset(GetPortal()->Contribution(portalID).masterID);
    ASSERT_TRUE(added);
    EXPECT_EQ(added->RecentViews(), 12);
    EXPECT_TRUE(added->ThumbsExist());
    EXPECT_GT(added->TermCount(), 0) << "the asset has no keywords";

    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), countBefore + 1) << "the next sync added the asset again";
}

using WholePortfolioTest = SyncTest;

TEST_F(WholePortfolioTest, ThePortfolioImportStaysRequestedUntilASaleLeadsToTheArtistsName) {
    // The agency sells two photos of the user. The import finds them by the name of their artist. The program learns
    // this name only when it looks up an asset of the user, and so far the catalogue is empty.
    StartWithNewAccount(AgencySite::Quarrin);
    const QString sold =
        agency_->GetService<SimulatedLibrary>()->Publish({.site = AgencySite::Quarrin, .title = "Quay"});
    agency_->GetService<SimulatedLibrary>()->Publish({.site = AgencySite::Quarrin, .title = "Harbour"});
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
