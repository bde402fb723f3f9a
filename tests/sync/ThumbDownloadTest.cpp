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

    Macro_DownloadAssetThumbs& thumbs_ = Macros::DownloadAssetThumbs();
};

TEST_F(ThumbDownloadTest, MissingPicturesAreDownloadedAfterTheStartAndWithoutWatermarkIfPossible) {
    const auto still = AddPublished(), video = AddPublished(AssetType::Video), supplied = AddPublished();
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), false);
    thumbs_.SupplyNonWatermarkedUrl(supplied->MasterID(),
                                    agency_->GetService<Library>()->PictureAddress(supplied->MasterID(), 612, false));
    thumbs_.SupplyNonWatermarkedUrl(supplied->MasterID(), "");
    Env::Current().TickCount = 19;
    Env::HandleTimerTick();
    RunUntilSkippingPauses([&] { return supplied->ThumbsExist() && !thumbs_.Running(); });

    EXPECT_TRUE(still->ThumbsExist() && video->ThumbsExist());
    EXPECT_FALSE(still->HasThumbWithoutWatermark() || video->HasThumbWithoutWatermark());
    EXPECT_TRUE(supplied->HasThumbWithoutWatermark());
    EXPECT_EQ(agency_->CountRequests("lumbre/"), 2);
    EXPECT_EQ(Platform().invalidatedAssetIDs, std::vector({still->ID(), video->ID(), supplied->ID()}));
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

    bool hasTried = false;
    const Connection onEnd =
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
    const QImage good(asset->LargeThumbFilePath());
    Dbs::Options().Set(Switch::LogThumbDownloadErrors, true);

    for (const ServiceFault trouble : {ServiceFault::Unavailable, ServiceFault::CutOff, ServiceFault::SignInPage}) {
        const auto gone = AddPublished(), last = AddPublished();
        const auto before = asset->SharedData();
        agency_->InjectFault(1, trouble);
        for (const auto& each : {asset, gone, last, last})
            thumbs_.RequestReplacement(each->ID());
        gone->Delete();
        WaitForSync();
        EXPECT_EQ(QImage(asset->LargeThumbFilePath()), good);
        EXPECT_EQ(asset->SharedData(), before);
        EXPECT_EQ(agency_->CountRequests("lumbre/thumbs/" + last->MasterID()), 1);
    }
    EXPECT_EQ(CountEvents(AppEvent::AssetThumbNotDownloaded), 3);
    EXPECT_EQ(QDir(Img::GetFilePathForImgSize(ImgSize::Large)).entryList(QDir::Files).size(), 4);
}

TEST_F(ThumbDownloadTest, ADownloadReplacesAnExistingPictureOnlyOnRequest) {
    const auto asset = AddPublished();
    agency_->InjectFault(1, ServiceFault::Stall, "lumbre/thumbs/");
    thumbs_.Request(asset->ID());
    RunUntilSkippingPauses([&] { return !agency_->GetFaultyRequest().isEmpty(); });
    // As "Replace File" does.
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
    const auto pathOf = [](const Asset& asset) { return "library/" + asset.MasterID(); };
    const auto makeKnown = [&](const std::shared_ptr<Asset>& asset, const AgencyAnswer& trouble) {
        thumbs_.SupplyNonWatermarkedUrl(asset->MasterID(),
                                        agency_->GetService<Library>()->PictureAddress(asset->MasterID(), 612, false));
        agency_->SetAnswer(pathOf(*asset), trouble, 1);
        return asset;
    };
    const auto marked = AddPublished();
    thumbs_.Request(marked->ID());
    WaitForSync();
    ASSERT_TRUE(marked->ThumbsExist() && !marked->HasThumbWithoutWatermark());
    makeKnown(marked, AgencyAnswer::Unavailable());
    thumbs_.RequestReplacement(marked->ID());
    const auto busy = makeKnown(AddPublished(), AgencyAnswer::Unavailable());
    const auto cutOff = makeKnown(AddPublished(), AgencyAnswer::CutOff());
    const auto deleted = makeKnown(AddPublished(), AgencyAnswer::Unavailable());
    const auto lost = makeKnown(AddPublished(), AgencyAnswer{.status = 404});
    for (const auto& asset : {busy, cutOff, deleted, lost})
        thumbs_.Request(asset->ID());
    WaitForSync();
    deleted->Delete();
    clock_.Advance(599'000);
    EXPECT_FALSE(thumbs_.Running());
    clock_.Advance(1'000);
    WaitForSync();
    for (const auto& asset : {marked, busy, cutOff})
        EXPECT_TRUE(asset->ThumbsExist() && asset->HasThumbWithoutWatermark());
    for (const auto& asset : {deleted, lost})
        EXPECT_EQ(agency_->CountRequests(pathOf(*asset)), 1);

    const auto cancelled = makeKnown(AddPublished(), AgencyAnswer::Unavailable());
    thumbs_.Request(cancelled->ID());
    WaitForSync();
    thumbs_.Cancel();
    clock_.Advance(600'000);
    EXPECT_FALSE(thumbs_.Running());
}

} // namespace

} // namespace Velmora
