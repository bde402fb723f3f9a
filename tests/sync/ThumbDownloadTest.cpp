#include "StandIn/services/SimulatedLibrary.h"
#include "runtime/AppEvent.h"
#include "sync/SyncTest.h"

#include <QImage>

namespace Velmora {

namespace {

/// Downloads the pictures of assets that were not added on this computer. The agency has two pictures of each published
/// asset. Anybody can download the one with a watermark. The address of the other one is in the answers of the image
/// API, and the program prefers it.
class ThumbDownloadTest : public SyncTest {
protected:
    /// How long after a temporary failure the program requests a picture again.
    static constexpr qint64 RetryMs = 600'000;

    /// Adds an asset without a picture to the catalogue. The agency sells this asset.
    std::shared_ptr<Asset> AddPublishedAsset(AssetType type = AssetType::Photo) {
        const auto asset = std::make_shared<Asset>();
        asset->SetType(type);
        asset->SetMasterID(agency_->GetService<SimulatedLibrary>()->Publish({.isVideo = type == AssetType::Video}));
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    /// Lets the program know the address of the asset's picture without a watermark.
    void SupplyAddressWithoutWatermark(const Asset& asset) {
        constexpr int PictureSize = 612;
        constexpr bool HasWatermark = false;
        thumbs_.SupplyNonWatermarkedUrl(asset.MasterID(), agency_->GetService<SimulatedLibrary>()->PictureAddress(
                                                              asset.MasterID(), PictureSize, HasWatermark));
    }

    /// Like AddPublishedAsset, but the program knows the address of the picture without a watermark. The first request
    /// for this picture gets `firstAnswer`.
    std::shared_ptr<Asset> AddAssetWithFailingPicture(const AgencyAnswer& firstAnswer) {
        const auto asset = AddPublishedAsset();
        SupplyAddressWithoutWatermark(*asset);
        agency_->SetAnswer(GetPicturePath(*asset), firstAnswer, 1);
        return asset;
    }

    static QString GetPicturePath(const Asset& asset) { return "library/" + asset.MasterID(); }

    static qsizetype CountPictureFiles() {
        return QDir(Img::GetFilePathForImgSize(ImgSize::Large)).entryList(QDir::Files).size();
    }

    /// Replaces the asset's picture, as the program does when the user replaces the asset's file.
    static void SetOwnPicture(const Asset& asset, const QImage& picture) {
        for (const ImgSize size : {ImgSize::Large, ImgSize::Small})
            ASSERT_TRUE(QDir().mkpath(Img::GetFilePathForImgSize(size)) && picture.save(asset.GetImagePath(size)));
    }

    static QImage MakePicture(int width, int height) {
        QImage picture(width, height, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        return picture;
    }

    Macro_DownloadAssetThumbs& thumbs_ = Macros::DownloadAssetThumbs();
};

TEST_F(ThumbDownloadTest, MissingPicturesAreDownloadedTwentySecondsAfterTheStart) {
    const auto photo = AddPublishedAsset(), video = AddPublishedAsset(AssetType::Video);
    // This asset exists only on this computer, so there is nothing to download.
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), false);
    // The timer ticks once a second.
    Env::Current().TickCount = 19;
    Env::HandleTimerTick();
    RunUntilSkippingPauses([&] { return video->ThumbsExist() && !thumbs_.Running(); });
    EXPECT_TRUE(photo->ThumbsExist());
    EXPECT_TRUE(video->ThumbsExist());
    EXPECT_EQ(Platform().invalidatedAssetIDs, std::vector({photo->ID(), video->ID()}))
        << "the lists don't show the new pictures";
}

TEST_F(ThumbDownloadTest, APictureHasAWatermarkOnlyIfTheProgramKnowsNoBetterOne) {
    const auto withoutAddress = AddPublishedAsset(), withAddress = AddPublishedAsset();
    SupplyAddressWithoutWatermark(*withAddress);
    // A later answer without the address must not make the program forget it.
    thumbs_.SupplyNonWatermarkedUrl(withAddress->MasterID(), "");
    for (const auto& asset : {withoutAddress, withAddress})
        thumbs_.Request(asset->ID());
    WaitForSync();
    EXPECT_TRUE(withoutAddress->ThumbsExist() && !withoutAddress->HasThumbWithoutWatermark());
    EXPECT_TRUE(withAddress->ThumbsExist() && withAddress->HasThumbWithoutWatermark());
    EXPECT_EQ(agency_->CountRequests("lumbre/"), 1) << "both pictures with a watermark were requested";
}

TEST_F(ThumbDownloadTest, PicturesThatAreMissingAfterAQuitAreDownloadedWithTheNextSync) {
    agency_->GetService<SimulatedPortal>()->AddSampleBatches(AgencySite::Lumbre, 1, 2, Verdict::Revise);
    agency_->SetAnswer("portal/pictures/", AgencyAnswer::Unavailable());
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    ASSERT_TRUE(std::ranges::none_of(Dbs::Assets(), &Asset::ThumbsExist));
    QuitAndStartAgain();
    agency_->ClearAnswersAndFaults();

    // The program doesn't save the portal's addresses of the pictures. So its attempt after the start fails, and the
    // next sync must get the addresses again.
    bool hasTried = false;
    const Connection onStatusChanged =
        Macros::DownloadAssetThumbs().StatusChanged.connect([&](bool running) { hasTried = !running; });
    Macros::DownloadAssetThumbs().RequestIfNeeded();
    RunUntilSkippingPauses([&] { return hasTried; });
    Sync();
    EXPECT_TRUE(std::ranges::all_of(Dbs::Assets(), &Asset::ThumbsExist));
}

TEST_F(ThumbDownloadTest, AFailedDownloadKeepsTheOldPictureAndTheNextDownloadSucceeds) {
    const auto asset = AddPublishedAsset();
    thumbs_.Request(asset->ID());
    WaitForSync();
    const QImage oldPicture(asset->LargeThumbFilePath());
    const auto oldValues = asset->SharedData();
    // By default, the program doesn't report these failures to the backend.
    Dbs::Options().Set(Switch::LogThumbDownloadErrors, true);

    int pictureCount = 1;
    for (const ServiceFault fault : {ServiceFault::Unavailable, ServiceFault::CutOff, ServiceFault::SignInPage}) {
        const auto next = AddPublishedAsset();
        constexpr int FirstRequest = 1;
        agency_->InjectFault(FirstRequest, fault);
        thumbs_.RequestReplacement(asset->ID());
        thumbs_.Request(next->ID());
        WaitForSync();
        EXPECT_EQ(QImage(asset->LargeThumbFilePath()), oldPicture);
        EXPECT_EQ(asset->SharedData(), oldValues);
        EXPECT_TRUE(next->ThumbsExist());
        EXPECT_EQ(CountPictureFiles(), ++pictureCount) << "the failed download left a file behind";
    }
    EXPECT_EQ(CountEvents(AppEvent::AssetThumbNotDownloaded), 3);
}

TEST_F(ThumbDownloadTest, APictureThatIsRequestedTwiceIsDownloadedOnce) {
    // While the program downloads the first picture, both requests for the second one are waiting.
    const auto first = AddPublishedAsset(), second = AddPublishedAsset();
    thumbs_.RequestReplacement(first->ID());
    thumbs_.RequestReplacement(second->ID());
    thumbs_.RequestReplacement(second->ID());
    WaitForSync();
    EXPECT_EQ(agency_->CountRequests("lumbre/thumbs/" + second->MasterID()), 1);
}

TEST_F(ThumbDownloadTest, ThePictureOfADeletedAssetIsNotDownloaded) {
    const auto first = AddPublishedAsset(), deleted = AddPublishedAsset(), last = AddPublishedAsset();
    for (const auto& asset : {first, deleted, last})
        thumbs_.RequestReplacement(asset->ID());
    deleted->Delete();
    WaitForSync();
    EXPECT_TRUE(first->ThumbsExist() && last->ThumbsExist());
    EXPECT_EQ(CountPictureFiles(), 2) << "the deleted asset has a picture";
}

TEST_F(ThumbDownloadTest, ADownloadDoesNotReplaceThePictureOfAFileThatTheUserHasChosenMeanwhile) {
    const auto asset = AddPublishedAsset();
    agency_->InjectFault(1, ServiceFault::Stall, "lumbre/thumbs/");
    thumbs_.Request(asset->ID());
    RunUntilSkippingPauses([&] { return !agency_->GetRequestHitByInjectedFault().isEmpty(); });
    // The agency hasn't sent the picture yet. Now the user replaces the asset's file.
    const QImage ownPicture = MakePicture(800, 600);
    SetOwnPicture(*asset, ownPicture);
    const auto valuesBefore = asset->SharedData();
    agency_->SendHeldAnswers();
    WaitForSync();
    for (const ImgSize size : {ImgSize::Large, ImgSize::Small})
        EXPECT_EQ(QImage(asset->GetImagePath(size)).size(), ownPicture.size());
    EXPECT_EQ(asset->SharedData(), valuesBefore);
}

TEST_F(ThumbDownloadTest, ARequestedReplacementReplacesAnExistingPicture) {
    const auto asset = AddPublishedAsset();
    const QImage oldPicture = MakePicture(800, 600);
    SetOwnPicture(*asset, oldPicture);
    thumbs_.RequestReplacement(asset->ID());
    WaitForSync();
    for (const ImgSize size : {ImgSize::Large, ImgSize::Small})
        EXPECT_NE(QImage(asset->GetImagePath(size)).size(), oldPicture.size());
}

TEST_F(ThumbDownloadTest, AfterATemporaryFailureAPictureIsRequestedAgainTenMinutesLater) {
    // The first request for each of these pictures fails, and later ones succeed.
    const auto unavailable = AddAssetWithFailingPicture(AgencyAnswer::Unavailable());
    const auto cutOff = AddAssetWithFailingPicture(AgencyAnswer::CutOff());
    for (const auto& asset : {unavailable, cutOff})
        thumbs_.Request(asset->ID());
    WaitForSync();
    clock_.Advance(RetryMs - 1'000);
    EXPECT_FALSE(thumbs_.Running()) << "the pictures were requested again too early";
    clock_.Advance(1'000);
    WaitForSync();
    for (const auto& asset : {unavailable, cutOff})
        EXPECT_TRUE(asset->ThumbsExist() && asset->HasThumbWithoutWatermark());
}

TEST_F(ThumbDownloadTest, AfterATemporaryFailureAPictureWithAWatermarkIsStillReplaced) {
    const auto asset = AddPublishedAsset();
    thumbs_.Request(asset->ID());
    WaitForSync();
    ASSERT_TRUE(asset->ThumbsExist() && !asset->HasThumbWithoutWatermark());

    // Now the program learns the address of a better picture, but its first request for this picture fails.
    SupplyAddressWithoutWatermark(*asset);
    agency_->SetAnswer(GetPicturePath(*asset), AgencyAnswer::Unavailable(), 1);
    thumbs_.RequestReplacement(asset->ID());
    WaitForSync();
    clock_.Advance(RetryMs);
    WaitForSync();
    EXPECT_TRUE(asset->HasThumbWithoutWatermark());
}

TEST_F(ThumbDownloadTest, APictureThatDoesNotExistOrIsNoLongerNeededIsNotRequestedAgain) {
    const auto deleted = AddAssetWithFailingPicture(AgencyAnswer::Unavailable());
    const auto notFound = AddAssetWithFailingPicture(AgencyAnswer{.status = 404});
    for (const auto& asset : {deleted, notFound})
        thumbs_.Request(asset->ID());
    WaitForSync();
    deleted->Delete();
    clock_.Advance(RetryMs);
    WaitForSync();
    for (const auto& asset : {deleted, notFound})
        EXPECT_EQ(agency_->CountRequests(GetPicturePath(*asset)), 1);
}

TEST_F(ThumbDownloadTest, AfterACancellationNoPictureIsRequestedAgain) {
    // After a temporary failure, the program usually requests the picture again when RetryMs have passed.
    const auto unavailable = AddAssetWithFailingPicture(AgencyAnswer::Unavailable());
    thumbs_.Request(unavailable->ID());
    WaitForSync();
    thumbs_.Cancel();
    clock_.Advance(RetryMs);
    EXPECT_FALSE(thumbs_.Running());
}

} // namespace

} // namespace Velmora
