#include "catalogue/CatalogueTest.h"
#include "catalogue/DateMap.h"

namespace Velmora {

namespace {

using AssetValuesTest = CatalogueTest;

TEST_F(AssetValuesTest, StatusesHaveTextsAndAreSortedByTheStepsOfTheWork) {
    using enum AssetStatus;
    // The statuses in their order in a list, and whether the asset is being uploaded now.
    const std::pair<AssetStatus, bool> order[] = {
        {New, false},           {Queued, true},
        {QueuedReleases, true}, {QueuedSubmit, true},
        {QueuedResubmit, true}, {Ready, false},
        {ReadyReleases, false}, {ReadySubmit, false},
        {Queued, false},        {QueuedReleases, false},
        {QueuedSubmit, false},  {Submitted, false},
        {Revise, false},        {Resubmitted, false},
        {ReadyResubmit, false}, {QueuedResubmit, false},
        {Active, false},        {Rejected, false},
        {Withdrawn, false},     {Invalid, false},
        {Deleted, false},       {AssetStatus(100), false},
    };
    QSet<QString> texts;
    qint32 before = -1;
    for (const auto& [status, isUploading] : order) {
        EXPECT_GT(Asset::StatusAsSortOrder(status, isUploading), before) << int(status);
        before = Asset::StatusAsSortOrder(status, isUploading);
        texts << Asset::StatusAsStr(status, isUploading);
    }
    EXPECT_FALSE(texts.contains("")) << "a status has no text";
    EXPECT_EQ(Asset::StatusAsStr(Active, true), Asset::StatusAsStr(Active, false));
}

TEST_F(AssetValuesTest, EachAssetTypeHasAPortalTypeForEachSite) {
    using enum AssetAPIType;

    struct Case {
        AssetType type;
        /// The types for new assets on each site. None if the site doesn't accept them.
        AssetAPIType quarrin, lumbre;
        /// The types of existing assets, which always have one.
        AssetAPIType existingOnQuarrin, existingOnLumbre;
    };

    const Case cases[] = {
        {.type = AssetType::Photo,
         .quarrin = QuarrinPhoto,
         .lumbre = LumbrePhoto,
         .existingOnQuarrin = QuarrinPhoto,
         .existingOnLumbre = LumbrePhoto},
        {.type = AssetType::EditorialPhoto,
         .quarrin = QuarrinEditorialPhoto,
         .lumbre = LumbreEditorialPhoto,
         .existingOnQuarrin = QuarrinEditorialPhoto,
         .existingOnLumbre = LumbreEditorialPhoto},
        {.type = AssetType::Illustration,
         .quarrin = AssetAPIType::None,
         .lumbre = LumbreIllustration,
         .existingOnQuarrin = LumbreIllustration,
         .existingOnLumbre = LumbreIllustration},
        {.type = AssetType::Video,
         .quarrin = QuarrinVideo,
         .lumbre = LumbreVideo,
         .existingOnQuarrin = QuarrinVideo,
         .existingOnLumbre = LumbreVideo},
        {.type = AssetType::EditorialVideo,
         .quarrin = QuarrinEditorialVideo,
         .lumbre = AssetAPIType::None,
         .existingOnQuarrin = QuarrinEditorialVideo,
         .existingOnLumbre = QuarrinEditorialVideo},
        {.type = AssetType::None,
         .quarrin = AssetAPIType::None,
         .lumbre = AssetAPIType::None,
         .existingOnQuarrin = AssetAPIType::None,
         .existingOnLumbre = AssetAPIType::None},
    };
    for (const Case& c : cases) {
        Asset asset;
        asset.SetType(c.type);
        SetDomain("quarrin.example");
        EXPECT_EQ(Asset::AssetAPITypeForType(c.type), c.quarrin) << int(c.type);
        EXPECT_EQ(asset.APIType(), c.existingOnQuarrin) << int(c.type);
        SetDomain("lumbre.example");
        EXPECT_EQ(Asset::AssetAPITypeForType(c.type), c.lumbre) << int(c.type);
        EXPECT_EQ(asset.APIType(), c.existingOnLumbre) << int(c.type);
    }
}

TEST_F(AssetValuesTest, TheUploadDateIsEstimatedIfThePortalKnowsNone) {
    Asset asset;
    const DateTime shot(2015, 5, 5);
    asset.SetShootDate(shot);
    EXPECT_EQ(asset.UploadedAt(), std::nullopt);
    constexpr int Day = 1000;
    asset.SetLumbreID(DateMap::FirstIDs()[Day]);
    EXPECT_EQ(asset.UploadedAt(), DateTime(2000, 1, 1).AddDays(Day));
    asset.SetLumbreID(std::numeric_limits<qint32>::max());
    EXPECT_EQ(asset.UploadedAt(), shot) << "the day of this Lumbre ID is unknown, so the asset's own date must count";
    asset.SetRawUploadedAt(DateTime(2019, 1, 1));
    EXPECT_EQ(asset.UploadedAt(), DateTime(2019, 1, 1)) << "a stored upload date must count before an estimate";
    asset.SetRawUploadedAt({});
    asset.SetKRTID("1");
    EXPECT_EQ(asset.UploadedAt(), std::nullopt);
    asset.SetRawUploadedAt(DateTime(2020, 1, 1));
    EXPECT_EQ(asset.UploadedAt(), DateTime(2020, 1, 1));
}

TEST_F(AssetValuesTest, CollectionsAndSitesAreShownByTheAgencysCodes) {
    using enum AssetLumbreCollection;
    Asset asset;
    asset.SetCollectionCode("TPS");
    for (const auto& [raw, shown] : {std::pair(Brisel, Brisel), {Tallisk, TalliskPlus}, {TalliskPlus, TalliskPlus}}) {
        asset.SetRawLumbreCollection(raw);
        EXPECT_EQ(asset.LumbreCollection(), shown);
    }
    asset.SetCollectionCode("tps");
    asset.SetRawLumbreCollection(Tallisk);
    EXPECT_EQ(asset.LumbreCollection(), Tallisk);

    constexpr qint32 PositionOfTPS = 78;
    asset.SetCollectionIndex(asset.CollectionIndex() + PositionOfTPS);
    EXPECT_EQ(asset.CollectionCode(), "TPS");
    asset.SetCollectionIndex(0);
    EXPECT_EQ(asset.CollectionCode(), "");

    asset.SetPublishedLUMBRE(true);
    EXPECT_EQ(asset.PublishedStr(), "");
    asset.SetStatus(AssetStatus::Active);
    EXPECT_EQ(asset.PublishedStr(), "?");
    asset.SetPublishedValid(true);
    EXPECT_EQ(asset.PublishedStr(), "Lumbre");
    asset.SetPublishedQUARRIN(true);
    EXPECT_EQ(asset.PublishedStr(), "Quarrin + Lumbre");
}

TEST_F(AssetValuesTest, ANominationShowsHowFarItHasCome) {
    using enum AssetTPlusNomination;

    struct Case {
        bool nominated, accepted, submittedHere, active;
        AssetTPlusNomination result;
    };

    const Case cases[] = {
        {.nominated = false, .accepted = false, .submittedHere = true, .active = true, .result = None},
        {.nominated = true, .accepted = false, .submittedHere = true, .active = false, .result = Nominated},
        {.nominated = true, .accepted = false, .submittedHere = true, .active = true, .result = Submitted},
        {.nominated = true, .accepted = true, .submittedHere = true, .active = true, .result = Accepted},
        {.nominated = false, .accepted = true, .submittedHere = false, .active = true, .result = Accepted},
        {.nominated = false, .accepted = true, .submittedHere = true, .active = true, .result = AcceptedUnasked},
    };
    for (const Case& c : cases) {
        Asset asset;
        asset.SetTPlusNominated(c.nominated);
        asset.SetTPlusAccepted(c.accepted);
        asset.SetSubmittedWithVL(c.submittedHere);
        asset.SetStatus(c.active ? AssetStatus::Active : AssetStatus::Ready);
        EXPECT_EQ(asset.Nomination(), c.result);
    }
}

} // namespace

} // namespace Velmora
