#include "catalogue/CatalogueTest.h"
#include "catalogue/DateMap.h"

namespace Velmora {

namespace {

class AssetValuesTest : public CatalogueTest {
protected:
    /// Returns an asset without a stored upload date. It has the first number that the site Lumbre gave to an asset on
    /// this day, so the program can estimate the date.
    static Asset MakeAssetNumberedByLumbreOn(const DateTime& day) {
        Asset asset;
        asset.SetLumbreID(DateMap::FirstIDs()[size_t(day.DaysSince(DateTime(2000, 1, 1)))]);
        return asset;
    }

    /// A status of an asset, and whether the asset is being uploaded at the moment.
    struct ShownStatus {
        AssetStatus status;
        bool isUploading = false;
    };
};

TEST_F(AssetValuesTest, AListSortsAssetsByTheStepsOfTheWork) {
    using enum AssetStatus;
    const ShownStatus expectedOrder[] = {
        {.status = New},
        // Assets that are being uploaded now.
        {.status = Queued, .isUploading = true},
        {.status = QueuedReleases, .isUploading = true},
        {.status = QueuedSubmit, .isUploading = true},
        {.status = QueuedResubmit, .isUploading = true},
        // Assets that can be queued for an upload.
        {.status = Ready},
        {.status = ReadyReleases},
        {.status = ReadySubmit},
        // Assets that wait for their upload.
        {.status = Queued},
        {.status = QueuedReleases},
        {.status = QueuedSubmit},
        // Assets that the reviewers have, or have sent back.
        {.status = Submitted},
        {.status = Revise},
        {.status = Resubmitted},
        {.status = ReadyResubmit},
        {.status = QueuedResubmit},
        // Assets whose review is over.
        {.status = Active},
        {.status = Rejected},
        {.status = Withdrawn},
        {.status = Invalid},
        {.status = Deleted},
        // A status that only a newer version of the program knows.
        {.status = AssetStatus(100)},
    };
    qint32 previous = -1;
    for (const auto& [status, isUploading] : expectedOrder) {
        const qint32 order = Asset::StatusAsSortOrder(status, isUploading);
        EXPECT_GT(order, previous) << "status " << int(status) << ", is uploading: " << isUploading;
        previous = order;
    }
}

TEST_F(AssetValuesTest, EveryStatusHasAText) {
    for (const auto& [status, name] : EnumMembers<AssetStatus>)
        for (const bool isUploading : {false, true})
            EXPECT_NE(Asset::StatusAsStr(status, isUploading), "") << name.toString().toStdString();
    constexpr auto StatusOfNewerVersion = AssetStatus(100);
    EXPECT_NE(Asset::StatusAsStr(StatusOfNewerVersion, false), "");
}

TEST_F(AssetValuesTest, AQueuedAssetHasAnotherTextWhileItIsBeingUploadedButAnAssetOnSaleHasNot) {
    constexpr bool IsUploading = true;
    const auto getText = Asset::StatusAsStr;
    EXPECT_EQ(getText(AssetStatus::Queued, !IsUploading), "Queued");
    EXPECT_EQ(getText(AssetStatus::Queued, IsUploading), "Uploading");
    EXPECT_EQ(getText(AssetStatus::Active, IsUploading), getText(AssetStatus::Active, !IsUploading));
}

TEST_F(AssetValuesTest, EachSiteHasItsOwnPortalTypesForNewAssets) {
    using enum AssetAPIType;
    constexpr auto NotAccepted = AssetAPIType::None;

    const struct {
        AssetType type;
        AssetAPIType onQuarrin, onLumbre;
    } cases[] = {
        {.type = AssetType::Photo, .onQuarrin = QuarrinPhoto, .onLumbre = LumbrePhoto},
        {.type = AssetType::EditorialPhoto, .onQuarrin = QuarrinEditorialPhoto, .onLumbre = LumbreEditorialPhoto},
        {.type = AssetType::Illustration, .onQuarrin = NotAccepted, .onLumbre = LumbreIllustration},
        {.type = AssetType::Video, .onQuarrin = QuarrinVideo, .onLumbre = LumbreVideo},
        {.type = AssetType::EditorialVideo, .onQuarrin = QuarrinEditorialVideo, .onLumbre = NotAccepted},
        {.type = AssetType::None, .onQuarrin = NotAccepted, .onLumbre = NotAccepted},
    };

    for (const auto& [type, onQuarrin, onLumbre] : cases) {
        SetDomain("quarrin.example");
        EXPECT_EQ(Asset::AssetAPITypeForType(type), onQuarrin) << int(type);
        SetDomain("lumbre.example");
        EXPECT_EQ(Asset::AssetAPITypeForType(type), onLumbre) << int(type);
    }
}

TEST_F(AssetValuesTest, AnExistingAssetHasAPortalTypeEvenIfTheSiteNoLongerAcceptsItsType) {
    using enum AssetAPIType;

    const struct {
        AssetType type;
        AssetAPIType onQuarrin, onLumbre;
    } cases[] = {
        {.type = AssetType::Photo, .onQuarrin = QuarrinPhoto, .onLumbre = LumbrePhoto},
        {.type = AssetType::EditorialPhoto, .onQuarrin = QuarrinEditorialPhoto, .onLumbre = LumbreEditorialPhoto},
        // Quarrin accepts no new illustrations, and Lumbre no new editorial videos.
        {.type = AssetType::Illustration, .onQuarrin = LumbreIllustration, .onLumbre = LumbreIllustration},
        {.type = AssetType::EditorialVideo, .onQuarrin = QuarrinEditorialVideo, .onLumbre = QuarrinEditorialVideo},
        {.type = AssetType::Video, .onQuarrin = QuarrinVideo, .onLumbre = LumbreVideo},
        {.type = AssetType::None, .onQuarrin = AssetAPIType::None, .onLumbre = AssetAPIType::None},
    };

    for (const auto& [type, onQuarrin, onLumbre] : cases) {
        Asset asset;
        asset.SetType(type);
        SetDomain("quarrin.example");
        EXPECT_EQ(asset.APIType(), onQuarrin) << int(type);
        SetDomain("lumbre.example");
        EXPECT_EQ(asset.APIType(), onLumbre) << int(type);
    }
}

TEST_F(AssetValuesTest, AnAssetThatTheAgencyDoesNotHaveHasNoUploadDate) {
    Asset local;
    local.SetShootDate(DateTime(2015, 5, 5));
    EXPECT_EQ(local.UploadedAt(), std::nullopt) << "the date of the photo was taken for that of the upload";
}

TEST_F(AssetValuesTest, TheUploadDateOfAnAssetOnLumbreIsEstimatedFromItsNumber) {
    // Until February 2017, the site Lumbre numbered its assets in the order of their upload. The program has a list of
    // the first number of each day.
    const DateTime uploadDay(2012, 9, 27), dateOfPhoto(2011, 5, 5);
    Asset asset = MakeAssetNumberedByLumbreOn(uploadDay);
    asset.SetShootDate(dateOfPhoto);
    EXPECT_EQ(asset.UploadedAt(), uploadDay);

    constexpr qint32 LaterNumber = std::numeric_limits<qint32>::max();
    asset.SetLumbreID(LaterNumber);
    EXPECT_EQ(asset.UploadedAt(), dateOfPhoto) << "without a known number, the date of the photo must do";
}

TEST_F(AssetValuesTest, AStoredUploadDateCountsMoreThanAnEstimate) {
    // If the agency hasn't told when an asset was uploaded, the program estimates the day from the asset's number on
    // the site Lumbre.
    const DateTime estimate(2012, 9, 27), dateFromAgency(2012, 9, 28);
    Asset asset = MakeAssetNumberedByLumbreOn(estimate);
    ASSERT_EQ(asset.UploadedAt(), estimate);
    asset.SetRawUploadedAt(dateFromAgency);
    EXPECT_EQ(asset.UploadedAt(), dateFromAgency);
}

TEST_F(AssetValuesTest, TheUploadDateOfAnAssetOnThePortalIsNeverEstimated) {
    // The program estimates when an asset was uploaded to the site Lumbre, from the asset's number there. But the
    // portal tells the exact date, so the program waits for that.
    const DateTime estimate(2012, 9, 27), dateFromPortal(2020, 1, 1);
    Asset asset = MakeAssetNumberedByLumbreOn(estimate);
    asset.SetShootDate(DateTime(2011, 5, 5));
    ASSERT_EQ(asset.UploadedAt(), estimate) << "without an ID of the portal, the date must be estimated";
    asset.SetKRTID("ID on the portal");
    EXPECT_EQ(asset.UploadedAt(), std::nullopt);
    asset.SetRawUploadedAt(dateFromPortal);
    EXPECT_EQ(asset.UploadedAt(), dateFromPortal);
}

TEST_F(AssetValuesTest, TheAgencysCodeTellsWhetherAnAssetIsInThePremiumCollection) {
    // The site reports the collection Tallisk for assets of its premium part, Tallisk Plus, too. The agency's code TPS
    // stands for Tallisk Plus.
    using enum AssetLumbreCollection;
    const auto getCollection = [](AssetLumbreCollection reported, const QString& code) {
        Asset asset;
        asset.SetRawLumbreCollection(reported);
        asset.SetCollectionCode(code);
        return asset.LumbreCollection();
    };
    EXPECT_EQ(getCollection(Tallisk, "TPS"), TalliskPlus);
    EXPECT_EQ(getCollection(TalliskPlus, "TPS"), TalliskPlus);
    EXPECT_EQ(getCollection(Brisel, "TPS"), Brisel) << "only Tallisk has a premium part";
    EXPECT_EQ(getCollection(Tallisk, "tps"), Tallisk) << "codes are case-sensitive";
}

TEST_F(AssetValuesTest, ACollectionCanBeSetByItsPositionInTheListOfCollections) {
    constexpr qint32 PositionOfTPS = 78, NoCollection = 0;
    Asset asset;
    EXPECT_EQ(asset.CollectionIndex(), NoCollection);
    asset.SetCollectionIndex(PositionOfTPS);
    EXPECT_EQ(asset.CollectionCode(), "TPS");
    asset.SetCollectionIndex(NoCollection);
    EXPECT_EQ(asset.CollectionCode(), "");
    asset.SetCollectionCode("unknown code");
    EXPECT_EQ(asset.CollectionIndex(), NoCollection);
}

TEST_F(AssetValuesTest, TheSitesThatSellAnAssetAreNamedOnlyIfItIsOnSaleAndTheyAreKnown) {
    Asset asset;
    asset.SetPublishedLUMBRE(true);
    EXPECT_EQ(asset.PublishedStr(), "") << "the asset isn't on sale";
    asset.SetStatus(AssetStatus::Active);
    EXPECT_EQ(asset.PublishedStr(), "?") << "the program hasn't asked the sites yet";
    // The program has asked both sites whether they sell the asset.
    asset.SetPublishedValid(true);
    EXPECT_EQ(asset.PublishedStr(), "Lumbre");
    asset.SetPublishedQUARRIN(true);
    EXPECT_EQ(asset.PublishedStr(), "Quarrin + Lumbre");
}

TEST_F(AssetValuesTest, ANominationForThePremiumCollectionShowsHowFarItHasCome) {
    using enum AssetTPlusNomination;

    const struct {
        const char* description;
        bool isNominated, isAccepted, isSubmittedWithThisProgram, isReviewed;
        AssetTPlusNomination expected;
    } cases[] = {
        {.description = "not nominated",
         .isNominated = false,
         .isAccepted = false,
         .isSubmittedWithThisProgram = true,
         .isReviewed = true,
         .expected = None},
        {.description = "nominated, but not reviewed yet",
         .isNominated = true,
         .isAccepted = false,
         .isSubmittedWithThisProgram = true,
         .isReviewed = false,
         .expected = Nominated},
        {.description = "reviewed, but not accepted for the collection",
         .isNominated = true,
         .isAccepted = false,
         .isSubmittedWithThisProgram = true,
         .isReviewed = true,
         .expected = Submitted},
        {.description = "nominated and accepted",
         .isNominated = true,
         .isAccepted = true,
         .isSubmittedWithThisProgram = true,
         .isReviewed = true,
         .expected = Accepted},
        {.description = "accepted, and maybe nominated with another program",
         .isNominated = false,
         .isAccepted = true,
         .isSubmittedWithThisProgram = false,
         .isReviewed = true,
         .expected = Accepted},
        {.description = "accepted without a nomination",
         .isNominated = false,
         .isAccepted = true,
         .isSubmittedWithThisProgram = true,
         .isReviewed = true,
         .expected = AcceptedUnasked},
    };

    for (const auto& c : cases) {
        Asset asset;
        asset.SetTPlusNominated(c.isNominated);
        asset.SetTPlusAccepted(c.isAccepted);
        asset.SetSubmittedWithVL(c.isSubmittedWithThisProgram);
        asset.SetStatus(c.isReviewed ? AssetStatus::Active : AssetStatus::Ready);
        EXPECT_EQ(asset.Nomination(), c.expected) << c.description;
    }
}

} // namespace

} // namespace Velmora
