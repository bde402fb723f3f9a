#include "StandIn/services/Library.h"
#include "runtime/AppEvent.h"
#include "sync/SyncTest.h"

#include <QImage>

namespace Velmora {

namespace {

class ThumbDownloadTest : public SyncTest {
protected:
    std::shared_ptr<Asset> AddPublished(AssetType type = AssetType::Photo) {
        const auto asset = std::make_shared<Asset>();
        asset->SetType(type);
        asset->SetMasterID(agency_->GetService<Library>()->Publish({.isVideo = type == AssetType::Video}));
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    /// Returns the address of the asset's picture without a watermark.
    QString GetCleanAddress(const Asset& asset) {
        constexpr int PictureSize = 612;
        constexpr bool HasWatermark = false;
        return agency_->GetService<Library>()->PictureAddress(asset.MasterID(), PictureSize, HasWatermark);
    }

    Macro_DownloadAssetThumbs& thumbs_ = Macros::DownloadAssetThumbs();
};

TEST_F(ThumbDownloadTest, MissingPicturesAreDownloadedAfterTheStartAndWithoutWatermarkIfPossible) {
    const auto photo = AddPublished(), video = AddPublished(AssetType::Video), supplied = AddPublished();
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), false);
    thumbs_.SupplyNonWatermarkedUrl(supplied->MasterID(), GetCleanAddress(*supplied));
    thumbs_.SupplyNonWatermarkedUrl(supplied->MasterID(), "");
    // The next tick is the one that requests missing pictures.
    Env::Current().TickCount = 19;
    Env::HandleTimerTick();
    RunUntilSkippingPauses([&] { return supplied->ThumbsExist() && !thumbs_.Running(); });

    EXPECT_TRUE(photo->ThumbsExist() && video->ThumbsExist());
    EXPECT_FALSE(photo->HasThumbWithoutWatermark() || video->HasThumbWithoutWatermark());
    EXPECT_TRUE(supplied->HasThumbWithoutWatermark());
    EXPECT_EQ(agency_->CountRequests("lumbre/"), 2)
        << "a picture came from the site although an address without watermark was known";
    EXPECT_EQ(Platform().invalidatedAssetIDs, std::vector({photo->ID(), video->ID(), supplied->ID()}));
}

TEST_F(ThumbDownloadTest, PicturesThatAreMissingAfterAQuitAreDownloadedWithTheNextSync) {
    agency_->GetService<Portal>()->AddSampleBatches(AgencySite::Lumbre, 1, 2, Verdict::Revise);
    agency_->SetAnswer("portal/pictures/", AgencyAnswer::Unavailable());
    StartSync();
    WaitForSync();
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    ASSERT_TRUE(std::ranges::none_of(Dbs::Assets(), &Asset::ThumbsExist));
    QuitAndStartAgain();
    agency_->ClearAnswersAndFaults();

    // The portal's addresses of the pictures are not saved, so this attempt fails.
    bool hasTried = false;
    const Connection onStatusChanged =
        Macros::DownloadAssetThumbs().StatusChanged.connect([&](bool running) { hasTried = !running; });
    Macros::DownloadAssetThumbs().RequestIfNeeded();
    RunUntilSkippingPauses([&] { return hasTried; });
    StartSync();
    WaitForSync();
    EXPECT_TRUE(std::ranges::all_of(Dbs::Assets(), &Asset::ThumbsExist));
}

TEST_F(ThumbDownloadTest, AFailedDownloadKeepsTheOldPictureAndADeletedAssetIsSkipped) {
    const auto asset = AddPublished();
    thumbs_.Request(asset->ID());
    WaitForSync();
    const QImage oldPicture(asset->LargeThumbFilePath());
    Dbs::Options().Set(Switch::LogThumbDownloadErrors, true);

    for (const ServiceFault fault : {ServiceFault::Unavailable, ServiceFault::CutOff, ServiceFault::SignInPage}) {
        const auto deleted = AddPublished(), requestedLast = AddPublished();
        const auto before = asset->SharedData();
        agency_->InjectFault(1, fault);
        for (const auto& each : {asset, deleted, requestedLast, requestedLast})
            thumbs_.RequestReplacement(each->ID());
        deleted->Delete();
        WaitForSync();
        EXPECT_EQ(QImage(asset->LargeThumbFilePath()), oldPicture);
        EXPECT_EQ(asset->SharedData(), before);
        EXPECT_EQ(agency_->CountRequests("lumbre/thumbs/" + requestedLast->MasterID()), 1)
            << "a picture that was requested twice was downloaded twice";
    }
    EXPECT_EQ(CountEvents(AppEvent::AssetThumbNotDownloaded), 3);
    // The pictures of `asset` and of the three assets that were requested last.
    constexpr int PictureCount = 4;
    EXPECT_EQ(QDir(Img::GetFilePathForImgSize(ImgSize::Large)).entryList(QDir::Files).size(), PictureCount)
        << "a failed download left a file behind";
}

TEST_F(ThumbDownloadTest, ADownloadReplacesAnExistingPictureOnlyOnRequest) {
    const auto asset = AddPublished();
    agency_->InjectFault(1, ServiceFault::Stall, "lumbre/thumbs/");
    thumbs_.Request(asset->ID());
    RunUntilSkippingPauses([&] { return !agency_->GetFaultyRequest().isEmpty(); });
    // Give the asset another picture, as "Replace File" does.
    QImage own(800, 600, QImage::Format_RGB32);
    own.fill(Qt::blue);
    for (const ImgSize size : {ImgSize::Large, ImgSize::Small})
        ASSERT_TRUE(QDir().mkpath(Img::GetFilePathForImgSize(size)) && own.save(asset->GetImagePath(size)));
    const auto before = asset->SharedData();
    agency_->SendHeldAnswers();
    WaitForSync();
    for (const ImgSize size : {ImgSize::Large, ImgSize::Small})
        EXPECT_EQ(QImage(asset->GetImagePath(size)).size(), own.size());
    EXPECT_EQ(asset->SharedData(), before);

    thumbs_.RequestReplacement(asset->ID());
    WaitForSync();
    for (const ImgSize size : {ImgSize::Large, ImgSize::Small})
        EXPECT_NE(QImage(asset->GetImagePath(size)).size(), own.size());
}

TEST_F(ThumbDownloadTest, APictureThatCouldNotBeDownloadedForAMomentIsRequestedAgainAfterTenMinutes) {
    const auto getPath = [](const Asset& asset) { return "library/" + asset.MasterID(); };
    const auto supplyAddress = [&](const std::shared_ptr<Asset>& asset, const AgencyAnswer& firstAnswer) {
        thumbs_.SupplyNonWatermarkedUrl(asset->MasterID(), GetCleanAddress(*asset));
        agency_->SetAnswer(getPath(*asset), firstAnswer, 1);
        return asset;
    };
    const auto withWatermark = AddPublished();
    thumbs_.Request(withWatermark->ID());
    WaitForSync();
    ASSERT_TRUE(withWatermark->ThumbsExist() && !withWatermark->HasThumbWithoutWatermark());
    supplyAddress(withWatermark, AgencyAnswer::Unavailable());
    thumbs_.RequestReplacement(withWatermark->ID());
    const auto unavailable = supplyAddress(AddPublished(), AgencyAnswer::Unavailable());
    const auto cutOff = supplyAddress(AddPublished(), AgencyAnswer::CutOff());
    const auto deleted = supplyAddress(AddPublished(), AgencyAnswer::Unavailable());
    const auto notFound = supplyAddress(AddPublished(), AgencyAnswer{.status = 404});
    for (const auto& asset : {unavailable, cutOff, deleted, notFound})
        thumbs_.Request(asset->ID());
    WaitForSync();
    deleted->Delete();
    constexpr qint64 RetryMs = 600'000;
    clock_.Advance(RetryMs - 1'000);
    EXPECT_FALSE(thumbs_.Running()) << "the pictures were requested again too early";
    clock_.Advance(1'000);
    WaitForSync();
    for (const auto& asset : {withWatermark, unavailable, cutOff})
        EXPECT_TRUE(asset->ThumbsExist() && asset->HasThumbWithoutWatermark());
    for (const auto& asset : {deleted, notFound})
        EXPECT_EQ(agency_->CountRequests(getPath(*asset)), 1) << "a useless request was repeated";

    const auto cancelled = supplyAddress(AddPublished(), AgencyAnswer::Unavailable());
    thumbs_.Request(cancelled->ID());
    WaitForSync();
    thumbs_.Cancel();
    clock_.Advance(RetryMs);
    EXPECT_FALSE(thumbs_.Running()) << "a cancelled download was requested again";
}

} // namespace

} // namespace Velmora
