/*
 * Checks how a batch of assets behaves between this program and the portal: its closing date,
 * places, type, brief, name and history. Most tests put batches and assets into the shared
 * collections of Dbs through Store and StoreAsset, change them there, and then ask the batch,
 * because answers such as the number of taken places depend on the stored assets and settings.
 * Tests of rules that need only the fields of a batch use a local Batch instead. The later tests
 * follow an edited copy back into the collection, and compare an old with a new state of a batch
 * to get the text for the history.
 */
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

// Returns the object that AddOrUpdate returns. The tests go on with this pointer, so their later
// changes reach the batch in the collection. Name and type are set before the batch is stored, so
// storing it is not followed by a renaming.
std::shared_ptr<Batch> Store(const QString& name, BatchType type = BatchType::Photo) {
    const auto batch = std::make_shared<Batch>();
    batch->Change([&](BatchFields& f) {
        f.Name = name;
        f.Type = type;
    });
    return Dbs::Batches().AddOrUpdate(batch);
}

// The constructor of Asset links the new asset to the batch, which is how the batch can later
// count it. The status is set first, so the collection gets the asset with its final status.
std::shared_ptr<Asset> StoreAsset(const Batch& batch, AssetStatus status = AssetStatus::New) {
    const auto asset = std::make_shared<Asset>(batch);
    asset->SetStatus(status);
    return Dbs::Assets().AddOrUpdate(asset, true);
}

TEST_F(BatchTest, ThePortalClosesABatchNinetyDaysAfterItsCreation) {
    // The dates are chosen so that a wrong choice shows in the result. Ninety days after the
    // creation is 30 May at 10:00, after the submission it is 30 June, and after the addition to
    // this program it is 1 April. The update on 5 May is none of these.
    const DateTime added(2021, 1, 1), created(2021, 3, 1, 10), submitted(2021, 4, 1), updated(2021, 5, 5);
    constexpr int DaysOpen = 90;

    const struct {
        const char* label;
        const char* krtID;
        BatchStatus status;
        // A date that a case doesn't name stays empty, which stands for a date that the portal
        // hasn't reported.
        std::optional<DateTime> created = {}, submitted = {}, updated = {}, closes = {};
    } cases[] = {
        {.label = "open",
         .krtID = "1",
         .status = BatchStatus::Active,
         .created = created,
         .submitted = submitted,
         .updated = updated,
         .closes = created.AddDays(DaysOpen)},
        {.label = "open, but the portal hasn't said when it was created, so its last submission counts",
         .krtID = "1",
         .status = BatchStatus::Active,
         .submitted = submitted,
         .updated = updated,
         .closes = submitted.AddDays(DaysOpen)},
        {.label = "already closed, so its last change on the portal was the closing",
         .krtID = "1",
         .status = BatchStatus::Closed,
         .created = created,
         .submitted = submitted,
         .updated = updated,
         .closes = updated},
        {.label = "already closed, and without any date of the portal, so its creation in this program counts",
         .krtID = "1",
         .status = BatchStatus::Closed,
         .closes = added.AddDays(DaysOpen)},
        {.label = "not on the portal yet", .krtID = "", .status = BatchStatus::Ready, .closes = std::nullopt},
        {.label = "the portfolio, which exists only in this program",
         .krtID = "",
         .status = BatchStatus::Closed,
         .closes = std::nullopt},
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
        // An empty result is compared too. The last two cases expect one because the batch has no
        // ID of the portal, even if its status is Closed, so the ID must be checked before the
        // status.
        EXPECT_EQ(batch.ClosesAt(), test.closes) << test.label;
    }
}

TEST_F(BatchTest, TheIDOfABriefOrEventIsEmptyOrHasSixToTenDigits) {
    for (const char* id : {"", "123456", "1234567890"})
        EXPECT_TRUE(Batch::BriefOrEventIDIsValid(id)) << id;
    // These are one digit too short, one too long, and three with other characters. The line break
    // at the end is a case of its own, because in many regular expressions "$" also matches before
    // a final line break.
    for (const char* id : {"12345", "12345678901", "12345a", "summer-24", "123456\n"})
        EXPECT_FALSE(Batch::BriefOrEventIDIsValid(id)) << id;
}

TEST_F(BatchTest, AnEditorialBatchHasAnEventAndAnyOtherBatchABrief) {
    Batch batch;
    // SetBriefOrEventID stores the ID without checking its form: "1" would be too short for
    // BriefOrEventIDIsValid.
    batch.SetBriefOrEventID("1");
    EXPECT_EQ(batch.Data().BriefID, "1");
    EXPECT_EQ(batch.Data().EventID, "");
    batch.Change([](BatchFields& f) { f.Type = BatchType::EditorialVideo; });
    // The type at the time of this call decides which field gets the ID. The call must also clear
    // the other field, or the batch would belong to brief 1 and event 2 at once.
    batch.SetBriefOrEventID("2");
    EXPECT_EQ(batch.Data().BriefID, "");
    EXPECT_EQ(batch.Data().EventID, "2");
}

TEST_F(BatchTest, QueuedAssetsCountAsTakenPlacesOfTheirBatch) {
    const auto batch = Store("Sea");
    // This asset is only ready and not queued, so it must not take a place. If it did, the first
    // warning would name 33 places instead of 32.
    StoreAsset(*batch, AssetStatus::Ready);
    StoreAsset(*batch, AssetStatus::Queued);
    StoreAsset(*batch, AssetStatus::Queued);
    // The portal already has this asset. It is queued again because its file has changed.
    const auto uploaded = StoreAsset(*batch, AssetStatus::Queued);
    uploaded->SetKRTIDAndNotify("1");
    // The portal already counts the uploaded asset. So only the other two queued assets need a place.
    const auto setCountOnPortal = [&](int count) { batch->Change([=](BatchFields& f) { f.AssetCount = count; }); };
    // 30 assets on the portal and the two queued ones without an ID make 32 taken places, which
    // leaves 68 of 100.
    setCountOnPortal(30);
    EXPECT_EQ(batch->WarningInsufficientSlots(), "The batch “Sea” has 32 of 100 places taken and 68 free.");
    // 99 and 2 would be 101. The text must stop at the limit of 100, and must not report -1 free
    // places.
    setCountOnPortal(99);
    EXPECT_EQ(batch->WarningInsufficientSlots(), "The batch “Sea” has 100 of 100 places taken and 0 free.");
}

TEST_F(BatchTest, AnAssetKeepsItsPlaceInTheBatchWhileItsUploadRuns) {
    const auto batch = Store("Sea");
    const auto asset = StoreAsset(*batch, AssetStatus::Queued);
    // A percentage above 0 marks the upload as running. This is the difference from the queued
    // asset with an ID in the previous test, which takes no additional place.
    asset->SetUploadPercentageAndNotify(1);
    EXPECT_EQ(batch->VirtualAssetCount(), 1);
    // The portal has just given the asset an ID. It reports its new number of assets only after the upload.
    asset->SetKRTIDAndNotify("1");
    // The number of assets on the portal is still 0 here. If the ID alone ended the counting, the
    // result would fall to 0 until the portal reports its new number.
    EXPECT_EQ(batch->VirtualAssetCount(), 1) << "during the upload of a long video, too many assets could be queued";
}

TEST_F(BatchTest, ThePortalsRulesDecideHowManyPlacesABatchHas) {
    const auto batch = Store("Sea", BatchType::Photo);
    // The restrictions are stored by the asset type of the portal's interface and not by the type
    // of the batch, so the key has to be converted first.
    const AssetAPIType type = Asset::AssetAPITypeForType(AssetType::Photo);
    Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType[type].MaxBatchSize = 5; });
    EXPECT_EQ(batch->WarningInsufficientSlots(), "The batch “Sea” has 0 of 5 places taken and 5 free.");
}

TEST_F(BatchTest, ABatchIsShownWithTheNumberOfItsAssetsInTheCatalogue) {
    const auto batch = Store("Sea");
    StoreAsset(*batch);
    StoreAsset(*batch);
    EXPECT_EQ(batch->NameWithCount(), "Sea (2)");
}

TEST_F(BatchTest, ABatchCannotBeDeletedWhileAnAssetIsBeingUploaded) {
    const auto batch = Store("Sea");
    const auto asset = StoreAsset(*batch);
    // These are upload percentages. 0 means that no upload runs, so 1 is the smallest value that
    // blocks the deletion.
    constexpr int Started = 1, NotRunning = 0;
    asset->SetUploadPercentageAndNotify(Started);
    EXPECT_FALSE(batch->AllowDelete());
    asset->SetUploadPercentageAndNotify(NotRunning);
    EXPECT_TRUE(batch->AllowDelete());
}

TEST_F(BatchTest, ABatchCanOnlyGetATypeThatFitsItsAssets) {
    const auto batch = Store("Art", BatchType::Illustration);
    // An empty text means that the change is allowed. Otherwise the text is the reason for the
    // refusal.
    EXPECT_EQ(batch->CanMoveToBatchTypeStr(BatchType::Video), "") << "an empty batch can get every type";

    // The asset gets its type from the batch, so it is an illustration. From here on, the batch is
    // no longer empty and its content limits the choice.
    const auto illustration = StoreAsset(*batch);
    EXPECT_EQ(batch->CanMoveToBatchTypeStr(BatchType::Illustration), "");
    EXPECT_EQ(batch->CanMoveToBatchTypeStr(BatchType::Photo), "");
    EXPECT_EQ(batch->CanMoveToBatchTypeStr(BatchType::Video),
              "The type of this batch cannot be changed. Assets of type Illustration cannot go into a batch of type "
              "Video.");

    // The same change to Photo was allowed just before. Only the path of the original file is
    // different now, so the ending of the file name decides.
    illustration->SetFileOrigPath("/home/anna/sun.eps");
    EXPECT_EQ(batch->CanMoveToBatchTypeStr(BatchType::Photo), "Illustrations with an EPS file cannot become photos.");
}

TEST_F(BatchTest, ABatchOnThePortalKeepsItsType) {
    const auto batch = Store("Art", BatchType::Illustration);
    // The batch has no assets, so nothing but its ID on the portal can be the reason for the
    // refusal.
    batch->Change([](BatchFields& f) { f.KRTID = "1"; });
    EXPECT_EQ(batch->CanMoveToBatchTypeStr(BatchType::Photo),
              "The type cannot be changed because the batch is already on the portal.");
}

TEST_F(BatchTest, ANewBatchHasTheTypeOfTheLatestBatch) {
    // Without an existing batch, PrepareBatch makes a new one. It doesn't store it, so this call
    // has no influence on the next one, which takes its type from "Clips".
    EXPECT_EQ(Batch::PrepareBatch({})->Type(), BatchType::Photo) << "the first batch should be for photos";
    Store("Clips", BatchType::Video);
    EXPECT_EQ(Batch::PrepareBatch({})->Type(), BatchType::Video);
}

TEST_F(BatchTest, AnExistingBatchIsEditedInACopyOfItself) {
    const auto batch = Store("Clips");
    const auto copy = Batch::PrepareBatch(batch);
    EXPECT_NE(copy, batch);
    // The copy is another object with the same ID. By this ID, AddOrUpdate can later recognise the
    // batch to which the edited values belong.
    EXPECT_EQ(copy->ID(), batch->ID());
}

TEST_F(BatchTest, ANewBatchForABriefHasTheIDAndTheTitleOfTheBrief) {
    const auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) {
        f.MEID = "M1";
        f.Title = "Seas";
        f.TitleInEnglish = "Seas";
    });
    // The brief must be in the collection, because the batch keeps only its ID and Brief() looks
    // it up there.
    Dbs::Briefs().AddOrUpdate(brief);
    const auto batch = Batch::PrepareBatch({}, brief, MediaType::Illustration);
    EXPECT_EQ(batch->Type(), BatchType::Illustration);
    EXPECT_EQ(batch->Name(), "Seas");
    EXPECT_EQ(batch->BriefOrEventID(), "M1");
    EXPECT_EQ(batch->Brief(), brief);
    EXPECT_TRUE(batch->LockedToBrief());

    // PrepareBatch compares the title with the names of stored batches. Without this line, "Seas"
    // would still be free and the second batch would get no number.
    Dbs::Batches().AddOrUpdate(batch);
    EXPECT_EQ(Batch::PrepareBatch({}, brief, MediaType::Video)->Name(), "Seas 2")
        << "the second batch for this brief has the same name as the first";
}

TEST_F(BatchTest, ABatchHasNoBriefIfTheCatalogueLacksIt) {
    Batch batch;
    batch.SetBriefOrEventID("M1");
    EXPECT_EQ(batch.Brief(), nullptr);
}

TEST_F(BatchTest, ASearchFindsABatchByItsNameAndNote) {
    const auto batch = Store("Sea and sand");
    batch->Change([](BatchFields& f) { f.Note = "For Anna"; });
    EXPECT_TRUE(batch->PassesFilter(FilterData("")));
    // The words may be spread over the fields: "sand" is in the name and "anna" in the note, where
    // it is written with a capital letter.
    EXPECT_TRUE(batch->PassesFilter(FilterData("sand anna")));
    EXPECT_FALSE(batch->PassesFilter(FilterData("sand otto"))) << "not all words match";
}

TEST_F(BatchTest, TheListHidesBatchesOfATypeThatTheUserHasSwitchedOff) {
    const auto batch = Store("Sea", BatchType::Photo);
    EXPECT_TRUE(batch->PassesFilter(FilterData("")));
    constexpr qint32 PhotoBatches = 0x1;
    // The flags of this bank are bits, one for each type of batch. The mask selects the bit for
    // photos, and the others keep their values.
    Dbs::Options().SetFlag(FlagBank::BatchListType, false, PhotoBatches);
    EXPECT_FALSE(batch->PassesFilter(FilterData("")));
}

TEST_F(BatchTest, StoringAnUnchangedCopyDoesNotCountAsAChange) {
    auto& batches = Dbs::Batches();
    const auto batch = Store("Sea");
    // Storing the batch has marked the collection as changed. The mark is removed here, so that
    // the check below shows only the effect of the copy.
    batches.SetDiskDirty(false);
    const auto copy = std::make_shared<Batch>(*batch);
    // For a known ID, AddOrUpdate takes over the values into the stored object and returns that
    // object, not its argument. So other holders of the pointer stay up to date.
    EXPECT_EQ(batches.AddOrUpdate(copy), batch) << "the copy was added as another batch";
    EXPECT_FALSE(batches.DiskDirty());
    EXPECT_FALSE(batch->Data().UpdatedAt);

    copy->Change([](BatchFields& f) { f.Note = "note"; });
    batches.AddOrUpdate(copy);
    EXPECT_TRUE(batches.DiskDirty()) << "an edited copy should count as a change";
    // This reads the original object and not the copy, so it also shows that the update has
    // arrived there.
    EXPECT_TRUE(batch->Data().UpdatedAt) << "an edited copy should count as a change";
}

TEST_F(BatchTest, ANewNameOfABatchIsReportedOnce) {
    // HaveBatchNamesChanged returns whether a batch was renamed since the last call.
    auto& batches = Dbs::Batches();
    const auto batch = Store("Sea");
    EXPECT_FALSE(batches.HaveBatchNamesChanged()) << "a new batch counts as a renamed one";
    const auto copy = std::make_shared<Batch>(*batch);
    copy->Change([](BatchFields& f) { f.Note = "note"; });
    batches.AddOrUpdate(copy);
    EXPECT_FALSE(batches.HaveBatchNamesChanged()) << "a new note counts as a new name";

    copy->Change([](BatchFields& f) { f.Name = "Sand"; });
    batches.AddOrUpdate(copy);
    EXPECT_TRUE(batches.HaveBatchNamesChanged());
    // The call before has reset the mark. A caller must therefore use the result of the first
    // call, since it can't ask again.
    EXPECT_FALSE(batches.HaveBatchNamesChanged()) << "the same new name is reported twice";
}

TEST_F(BatchTest, EachTypeHasOnePortfolioBatch) {
    // The portfolio batch of a type groups published assets whose batch on the portal isn't known.
    auto& batches = Dbs::Batches();
    // A later call for the same type must find this batch again, although it has no ID of the
    // portal by which it could be recognised.
    const auto videos = batches.CreateOrUpdatePortfolioBatch(BatchType::Video);
    EXPECT_EQ(videos->Name(), "Portfolio: Video");
    EXPECT_TRUE(videos->IsPortfolio());
    EXPECT_EQ(batches.CreateOrUpdatePortfolioBatch(BatchType::Video), videos) << "a second batch was created";
    EXPECT_NE(batches.CreateOrUpdatePortfolioBatch(BatchType::Photo), videos);
}

TEST_F(BatchTest, ABatchToWhichTheUserHasMovedPublishedAssetsIsNotMistakenForThePortfolioBatch) {
    // The program collects published assets in a portfolio batch if it doesn't know their batch on the portal. The user
    // can move some of them to another batch. Both batches are then closed and not on the portal, so the program
    // can tell them apart only by their age: the portfolio batch is the oldest.
    auto& batches = Dbs::Batches();
    // This batch only occupies the first place in the collection, so that the user's batch can
    // take it over later.
    const auto placeholder = Store("Placeholder");
    const auto portfolio = batches.CreateOrUpdatePortfolioBatch(BatchType::Photo);
    // A new record gets the place of a removed one. So the collection lists the user's batch before the portfolio
    // batch, although it is younger.
    batches.Remove(placeholder);
    const auto batchOfUser = Store("Best of mine");
    // With this status and without an ID on the portal, the batch looks like a portfolio batch.
    // Its date is set explicitly, because both batches may be created within the same moment and
    // would then have no clear order.
    batchOfUser->Change([&](BatchFields& f) {
        f.Status = BatchStatus::Closed;
        f.AddedAt = portfolio->Data().AddedAt.AddSeconds(1);
    });
    EXPECT_EQ(batches.CreateOrUpdatePortfolioBatch(BatchType::Photo), portfolio)
        << "newly found assets would be added to the user's batch";
}

TEST_F(BatchTest, TheHistoryDescribesWhatThePortalHasChangedInABatch) {
    // The history has texts only for some changes, such as a new status or more reviewed assets. After any other
    // change, it only says when the portal has updated the batch, in the user's time zone.
    const auto batch = Store("Sea");
    // Starting with 3 reviewed assets allows changes in both directions: 5 gives "Newly reviewed:
    // 2", and 1 is a decrease, for which the history has no text of its own.
    batch->Change([](BatchFields& f) { f.ReviewedCount = 3; });

    const struct {
        const char* label;
        std::function<void(BatchFields&)> edit;
        /// The beginning of the text in the history. Null if the batch hasn't changed.
        const char* description;
    } cases[] = {
        {.label = "no change", .edit = [](BatchFields&) {}, .description = nullptr},
        {.label = "more reviewed assets",
         .edit = [](BatchFields& f) { f.ReviewedCount = 5; },
         .description = "Newly reviewed: 2"},
        {.label = "two changes",
         .edit =
             [](BatchFields& f) {
                 f.Status = BatchStatus::Active;
                 // The batch had no event type before, so the expected text has nothing between
                 // the colon and the arrow except two spaces.
                 f.EventType = BatchEventType::News;
             },
         .description = "Status: New → Active, Event type:  → News"},
        {.label = "fewer reviewed assets, in a time zone that is two hours ahead of UTC",
         .edit =
             [](BatchFields& f) {
                 f.ReviewedCount = 1;
                 // 22:05 UTC on 31 July is 00:05 on 1 August in a zone two hours ahead, so a
                 // missing conversion would show in both the day and the hour.
                 f.KRTUpdatedAt = DateTime(2021, 7, 31, 22, 5, 0, 0, DateTime::Kind::Utc);
             },
         .description = "Updated on the portal on 1 Aug 2021 at 00:05:00"},
        {.label = "the lowest possible number, so that the difference is larger than 32 bits",
         .edit = [](BatchFields& f) { f.ReviewedCount = std::numeric_limits<qint32>::min(); },
         .description = "Updated on the portal on "},
        {.label = "an asset on the portal that the catalogue lacks",
         .edit = [](BatchFields& f) { f.AssetCount = 1; },
         .description = "Updated on the portal on "},
    };

    for (const auto& [label, edit, description] : cases) {
        SCOPED_TRACE(label);
        BatchChanges changes(batch);
        // The edit is made in a copy. The stored batch keeps its 3 reviewed assets, so each case
        // starts from the same state and their order doesn't matter.
        Batch updated(*batch);
        updated.Change(edit);
        EXPECT_EQ(changes.SetNewAndHasChanged(updated), description != nullptr);
        // Without a change there is no text to check. Otherwise only the beginning is compared,
        // because some cases set no date of the portal and leave the rest of the sentence open.
        if (description)
            EXPECT_TRUE(changes.WhatHasChanged().startsWith(description)) << changes.WhatHasChanged().toStdString();
    }
}

TEST_F(BatchTest, TheHistoryMentionsABatchThatIsNewOnThePortal) {
    const Batch newBatch;
    // A null pointer as the old state means that the batch was unknown until now. Even a batch
    // with nothing but default values then counts as a change.
    BatchChanges changes(nullptr);
    EXPECT_TRUE(changes.SetNewAndHasChanged(newBatch));
    EXPECT_EQ(changes.WhatHasChanged(), "New batch, status: New");
}

} // namespace

} // namespace Velmora
