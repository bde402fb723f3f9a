#include "catalogue/CatalogueTest.h"
#include "catalogue/DateMap.h"

namespace Velmora {

namespace {

using AssetValuesTest = CatalogueTest;

TEST_F(AssetValuesTest, StatusesHaveTextsAndAreSortedByTheStepsOfTheWork) {
    using enum AssetStatus;
    // As they follow one another in a list. An asset that is being uploaded comes before all that wait.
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
    for (const auto& [status, uploading] : order) {
        EXPECT_GT(Asset::StatusAsSortOrder(status, uploading), before) << int(status);
        before = Asset::StatusAsSortOrder(status, uploading);
        texts << Asset::StatusAsStr(status, uploading);
    }
    EXPECT_FALSE(texts.contains(""));
    EXPECT_EQ(Asset::StatusAsStr(Active, true), Asset::StatusAsStr(Active, false));
}

TEST_F(AssetValuesTest, EachAssetTypeHasAPortalTypeForEachSite) {
    using enum AssetAPIType;

    struct Case {
        AssetType type;
        AssetAPIType quarrin, lumbre;
        AssetAPIType ownOnQuarrin, ownOnLumbre;
    };

    const Case cases[] = {
        {AssetType::Photo, QuarrinPhoto, LumbrePhoto, QuarrinPhoto, LumbrePhoto},
        {AssetType::EditorialPhoto, QuarrinEditorialPhoto, LumbreEditorialPhoto, QuarrinEditorialPhoto,
         LumbreEditorialPhoto},
        {AssetType::Illustration, AssetAPIType::None, LumbreIllustration, LumbreIllustration, LumbreIllustration},
        {AssetType::Video, QuarrinVideo, LumbreVideo, QuarrinVideo, LumbreVideo},
        {AssetType::EditorialVideo, QuarrinEditorialVideo, AssetAPIType::None, QuarrinEditorialVideo,
         QuarrinEditorialVideo},
        {AssetType::None, AssetAPIType::None, AssetAPIType::None, AssetAPIType::None, AssetAPIType::None},
    };
    for (const Case& c : cases) {
        Asset asset;
        asset.SetType(c.type);
        SetDomain("quarrin.example");
        EXPECT_EQ(Asset::AssetAPITypeForType(c.type), c.quarrin) << int(c.type);
        EXPECT_EQ(asset.APIType(), c.ownOnQuarrin) << int(c.type);
        SetDomain("lumbre.example");
        EXPECT_EQ(Asset::AssetAPITypeForType(c.type), c.lumbre) << int(c.type);
        EXPECT_EQ(asset.APIType(), c.ownOnLumbre) << int(c.type);
    }
}

TEST_F(AssetValuesTest, TheUploadDateIsEstimatedIfThePortalKnowsNone) {
    Asset asset;
    const DateTime shot(2015, 5, 5);
    asset.SetShootDate(shot);
    EXPECT_EQ(asset.UploadedAt(), std::nullopt);
    asset.SetLumbreID(DateMap::FirstIDs()[1000]);
    EXPECT_EQ(asset.UploadedAt(), DateTime(2000, 1, 1).AddDays(1000));
    asset.SetLumbreID(std::numeric_limits<qint32>::max());
    EXPECT_EQ(asset.UploadedAt(), shot);
    asset.SetRawUploadedAt(DateTime(2019, 1, 1));
    EXPECT_EQ(asset.UploadedAt(), DateTime(2019, 1, 1)) << "the agency's other sites tell it too";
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

    asset.SetCollectionIndex(asset.CollectionIndex() + 78);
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
        {false, false, true, true, None},     {true, false, true, false, Nominated},
        {true, false, true, true, Submitted}, {true, true, true, true, Accepted},
        {false, true, false, true, Accepted}, {false, true, true, true, AcceptedUnasked},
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
