#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/BatchChanges.h"
#include "submission/Batches.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using BatchTest = TestWorld;

std::shared_ptr<Batch> Store(const QString& name, BatchType type = BatchType::Photo) {
    const auto batch = std::make_shared<Batch>();
    batch->Change([&](BatchFields& f) {
        f.Name = name;
        f.Type = type;
    });
    return Dbs::Batches().AddOrUpdate(batch);
}

std::shared_ptr<Asset> StoreAsset(const Batch& batch, AssetStatus status = AssetStatus::New) {
    const auto asset = std::make_shared<Asset>(batch);
    asset->SetStatus(status);
    return Dbs::Assets().AddOrUpdate(asset, true);
}

TEST_F(BatchTest, ThePortalClosesABatchNinetyDaysAfterItsCreation) {
    const DateTime created(2021, 3, 1, 10), submitted(2021, 4, 1), updated(2021, 5, 5), added(2021, 1, 1);

    const struct {
        const char* label;
        const char* krtID;
        BatchStatus status;
        std::optional<DateTime> created = {}, submitted = {}, updated = {}, closes = {};
    } cases[] = {
        {.label = "open, 90 days after its creation",
         .krtID = "1",
         .status = BatchStatus::Active,
         .created = created,
         .submitted = submitted,
         .updated = updated,
         .closes = DateTime(2021, 5, 30, 10)},
        {.label = "open, without the date of its creation",
         .krtID = "1",
         .status = BatchStatus::Active,
         .submitted = submitted,
         .updated = updated,
         .closes = DateTime(2021, 6, 30)},
        {.label = "not on the portal yet", .krtID = "", .status = BatchStatus::Ready},
        {.label = "closed at its last change",
         .krtID = "1",
         .status = BatchStatus::Closed,
         .created = created,
         .submitted = submitted,
         .updated = updated,
         .closes = updated},
        {.label = "closed, without any date of the portal",
         .krtID = "1",
         .status = BatchStatus::Closed,
         .closes = DateTime(2021, 4, 1)},
        {.label = "the portfolio, which never closes", .krtID = "", .status = BatchStatus::Closed},
    };

    for (const auto& test : cases) {
        Batch batch;
        batch.Change([&](BatchFields& f) {
            f.AddedAt = added;
            f.KRTID = test.krtID;
            f.Status = test.status;
            f.KRTCreatedAt = test.created;
            f.KRTLastSubmittedAt = test.submitted;
            f.KRTUpdatedAt = test.updated;
        });
        EXPECT_EQ(batch.ClosesAt(), test.closes) << test.label;
    }
}

TEST_F(BatchTest, TheIDOfABriefOrEventIsANumberAndIsStoredByTheBatchType) {
    for (const char* id : {"", "123456", "1234567890"})
        EXPECT_TRUE(Batch::BriefOrEventIDIsValid(id)) << id;
    for (const char* id : {"12345", "12345678901", "12345a", "summer-24", "123456\n"})
        EXPECT_FALSE(Batch::BriefOrEventIDIsValid(id)) << id;
    Batch batch;
    batch.SetBriefOrEventID("1");
    EXPECT_EQ(batch.Data().BriefID, "1");
    batch.Change([](BatchFields& f) { f.Type = BatchType::EditorialVideo; });
    batch.SetBriefOrEventID("2");
    EXPECT_EQ(batch.Data().EventID, "2");
    EXPECT_EQ(batch.Data().BriefID, "");
}

TEST_F(BatchTest, QueuedAssetsCountAsTakenPlacesOfTheirBatch) {
    const auto batch = Store("Sea");
    for (const AssetStatus status : {AssetStatus::Ready, AssetStatus::Queued, AssetStatus::Queued})
        StoreAsset(*batch, status);
    EXPECT_EQ(batch->LocalAssetCount(), 3);
    batch->Change([](BatchFields& f) { f.AssetCount = 30; });
    EXPECT_EQ(batch->WarningInsufficientSlots(),
              QStringLiteral("The batch “Sea” has 32 of 100 places taken and 68 free."));
    batch->Change([](BatchFields& f) { f.AssetCount = 99; });
    EXPECT_EQ(batch->WarningInsufficientSlots(),
              QStringLiteral("The batch “Sea” has 100 of 100 places taken and 0 free."));
    EXPECT_EQ(batch->NameWithCount(), "Sea (3)");
    const AssetAPIType type = Asset::AssetAPITypeForType(AssetType::Photo);
    Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType[type].MaxBatchSize = 5; });
    EXPECT_EQ(batch->WarningInsufficientSlots(), QStringLiteral("The batch “Sea” has 5 of 5 places taken and 0 free."));
}

TEST_F(BatchTest, ABatchCannotBeDeletedWhileAnAssetIsBeingUploaded) {
    const auto batch = Store("Sea");
    const auto asset = StoreAsset(*batch);
    asset->SetCoreUploadPercentage(1);
    EXPECT_FALSE(batch->AllowDelete());
    asset->SetCoreUploadPercentage(0);
    EXPECT_TRUE(batch->AllowDelete());
}

TEST_F(BatchTest, ABatchSaysWhyItsTypeCannotBeChanged) {
    const auto art = Store("Art", BatchType::Illustration);
    EXPECT_EQ(art->CanMoveToBatchTypeStr(BatchType::Video), "");
    const auto asset = StoreAsset(*art);
    EXPECT_EQ(art->CanMoveToBatchTypeStr(BatchType::Illustration), "");
    EXPECT_EQ(art->CanMoveToBatchTypeStr(BatchType::Photo), "");
    EXPECT_EQ(art->CanMoveToBatchTypeStr(BatchType::Video),
              "The type of this batch cannot be changed. Assets of type Illustration cannot go into a batch of type "
              "Video.");
    asset->SetFileOrigPath("/home/anna/sun.eps");
    EXPECT_EQ(art->CanMoveToBatchTypeStr(BatchType::Photo), "Illustrations with an EPS file cannot become photos.");
    art->Change([](BatchFields& f) { f.KRTID = "1"; });
    EXPECT_EQ(art->CanMoveToBatchTypeStr(BatchType::Photo),
              "The type cannot be changed because the batch is already on the portal.");
}

TEST_F(BatchTest, ANewBatchHasTheTypeOfTheLatestBatchOrTheDataOfItsBrief) {
    EXPECT_EQ(Batch::PrepareBatch({})->Type(), BatchType::Photo);
    const auto last = Store("Clips", BatchType::Video);
    EXPECT_EQ(Batch::PrepareBatch({})->Type(), BatchType::Video);
    EXPECT_EQ(Batch::PrepareBatch(last)->ID(), last->ID());
    const auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) {
        f.MEID = "M1";
        f.Title = "Seas";
        f.TitleInEnglish = "Seas";
    });
    const auto made = Batch::PrepareBatch({}, brief, MediaType::Illustration);
    EXPECT_EQ(made->Type(), BatchType::Illustration);
    EXPECT_EQ(made->BriefOrEventID(), "M1");
    EXPECT_EQ(made->Name(), "Seas");
    EXPECT_TRUE(made->LockedToBrief());
    EXPECT_EQ(made->Brief(), nullptr);
    Dbs::Briefs().AddOrUpdate(brief);
    EXPECT_EQ(made->Brief(), brief);
    Dbs::Batches().AddOrUpdate(made);
    EXPECT_EQ(Batch::PrepareBatch({}, brief, MediaType::Video)->Name(), "Seas 2")
        << "the name is the same as that of another batch";
}

TEST_F(BatchTest, ASearchFindsABatchByItsNameAndNote) {
    const auto batch = Store("Sea and sand");
    batch->Change([](BatchFields& f) { f.Note = "For Anna"; });
    EXPECT_TRUE(batch->PassesFilter(FilterData("")));
    EXPECT_TRUE(batch->PassesFilter(FilterData("sand anna")));
    EXPECT_FALSE(batch->PassesFilter(FilterData("sand otto")));
    constexpr qint32 PhotoBatches = 0x1;
    Dbs::Options().SetFlag(FlagBank::BatchListType, false, PhotoBatches);
    EXPECT_FALSE(batch->PassesFilter(FilterData("")));
}

TEST_F(BatchTest, StoringACopyReportsOnlyRealChangesAndNewNames) {
    auto& batches = Dbs::Batches();
    const auto batch = Store("Sea");
    EXPECT_FALSE(batch->Data().UpdatedAt);
    EXPECT_FALSE(batches.HaveBatchNamesChanged());
    batches.SetDiskDirty(false);
    EXPECT_EQ(batches.AddOrUpdate(std::make_shared<Batch>(*batch)), batch);
    EXPECT_FALSE(batches.DiskDirty()) << "an identical copy counts as a change";

    const auto copy = std::make_shared<Batch>(*batch);
    copy->Change([](BatchFields& f) { f.Note = "note"; });
    batches.AddOrUpdate(copy);
    EXPECT_TRUE(batches.DiskDirty());
    EXPECT_TRUE(batch->Data().UpdatedAt);
    EXPECT_FALSE(batches.HaveBatchNamesChanged()) << "a new note counts as a new name";

    const auto renamed = std::make_shared<Batch>(*batch);
    renamed->Change([](BatchFields& f) { f.Name = "Sand"; });
    batches.AddOrUpdate(renamed);
    EXPECT_TRUE(batches.HaveBatchNamesChanged());
    EXPECT_FALSE(batches.HaveBatchNamesChanged()) << "the same new name is reported twice";
}

TEST_F(BatchTest, EachTypeHasOnePortfolioBatch) {
    auto& batches = Dbs::Batches();
    const auto videos = batches.CreateOrUpdatePortfolioBatch(BatchType::Video);
    EXPECT_EQ(batches.CreateOrUpdatePortfolioBatch(BatchType::Video), videos);
    EXPECT_NE(batches.CreateOrUpdatePortfolioBatch(BatchType::Photo), videos);
    EXPECT_EQ(videos->Name(), "Portfolio: Video");
    EXPECT_TRUE(videos->IsPortfolio());
}

TEST_F(BatchTest, ThePortfolioImportIgnoresTheUsersOwnBatchesOfPublishedAssets) {
    auto& batches = Dbs::Batches();
    const auto sea = Store("Sea");
    const auto portfolio = batches.CreateOrUpdatePortfolioBatch(BatchType::Photo);
    batches.Remove(sea);
    // This batch gets the free place of "Sea", so the collection lists it before the portfolio batch.
    Store("Best of mine")->Change([&](BatchFields& f) {
        f.Status = BatchStatus::Closed;
        f.AddedAt = portfolio->Data().AddedAt.AddSeconds(1);
    });
    EXPECT_EQ(batches.CreateOrUpdatePortfolioBatch(BatchType::Photo), portfolio);
}

TEST_F(BatchTest, TheHistoryDescribesWhatThePortalHasChangedInABatch) {
    const auto batch = Store("Sea");
    batch->Change([](BatchFields& f) { f.ReviewedCount = 3; });

    const struct {
        std::function<void(BatchFields&)> change;
        bool hasChanged;
        const char* report;
    } cases[] = {
        {.change = [](BatchFields&) {}, .hasChanged = false, .report = ""},
        {.change = [](BatchFields& f) { f.ReviewedCount = 5; }, .hasChanged = true, .report = "Newly reviewed: 2"},
        {.change =
             [](BatchFields& f) {
                 f.Status = BatchStatus::Active;
                 f.EventType = BatchEventType::News;
             },
         .hasChanged = true,
         .report = "Status: New → Active, Event type:  → News"},
        // The report doesn't mention a number that has become smaller.
        {.change =
             [](BatchFields& f) {
                 f.ReviewedCount = 1;
                 f.KRTUpdatedAt = DateTime(2021, 7, 31, 22, 5, 0, 0, DateTime::Kind::Utc);
             },
         .hasChanged = true,
         .report = "Updated on the portal on 1 Aug 2021 at 00:05:00"},
        {.change = [](BatchFields& f) { f.ReviewedCount = std::numeric_limits<qint32>::min(); },
         .hasChanged = true,
         .report = "Updated on the portal on "},
        // The portal has an asset that is missing in the catalogue.
        {.change = [](BatchFields& f) { f.AssetCount = 1; }, .hasChanged = true, .report = "Updated on the portal on "},
    };

    for (const auto& test : cases) {
        BatchChanges changes(batch);
        Batch now(*batch);
        now.Change(test.change);
        EXPECT_EQ(changes.SetNewAndHasChanged(now), test.hasChanged) << test.report;
        if (test.hasChanged)
            EXPECT_TRUE(changes.WhatHasChanged().startsWith(test.report)) << qPrintable(changes.WhatHasChanged());
    }
    BatchChanges first(nullptr);
    EXPECT_TRUE(first.SetNewAndHasChanged(*batch));
    EXPECT_EQ(first.WhatHasChanged(), "New batch, status: New");
}

} // namespace

} // namespace Velmora
