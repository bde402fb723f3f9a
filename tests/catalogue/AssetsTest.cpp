/*
 * Tests how the catalogue of assets finds, changes, queues, saves and repairs its assets, and how
 * `AssetAggr` adds up their values. Most tests build a small catalogue with the helpers of the
 * fixture, which store everything in the collections behind `Dbs`, then change it and check
 * lookups, states or events. Where a rule concerns the start of the program, `Restart()` saves,
 * closes and loads these collections, with batches and releases loaded before the assets that
 * refer to them. Such tests carry IDs across the restart and look the assets up again.
 */
#include "base/Clock.h"
#include "catalogue/AssetAggr.h"
#include "catalogue/CatalogueTest.h"
#include "runtime/AppEvent.h"
#include "store/RootFiles.h"
#include "submission/Releases.h"

#include <QFile>
#include <QRandomGenerator>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

// The constructor of the base class has already loaded the catalogue when the body of a test
// begins, so the helpers can add to it at once.
class AssetsTest : public CatalogueTest {
protected:
    // Asks `Dbs` anew on each call, so that no test holds a reference to the collection across
    // `Restart()`, which closes `Dbs` in between.
    Assets& All() { return Dbs::Assets(); }

    /// Adds an asset whose IDs and hashes all contain this number.
    std::shared_ptr<Asset> AddAssetWithIDs(int number) {
        return AddAsset(AddBatch(BatchType::Photo), [&](AssetFields& f) {
            // The prefixes keep the values apart: with the number 0, they are "k0", "m0", 0,
            // "file0" and "raster0". A lookup that searched for the wrong kind of ID would
            // therefore find nothing.
            f.KRTID = "k" + QString::number(number);
            f.MasterID = "m" + QString::number(number);
            f.LumbreID = number;
            f.File.Digest = "file" + QByteArray::number(number);
            f.Raster.Edit().File.Digest = "raster" + QByteArray::number(number);
        });
    }

    /// Looks for an asset by each of the IDs and hashes that contain this number.
    std::vector<std::shared_ptr<Asset>> FindByEachID(int number) {
        // The result has five entries even if nothing is found, because a failed lookup adds a
        // null pointer. So `testing::Each` can check all lookups at once and never passes merely
        // because the list is empty.
        return {All().GetForKRTID("k" + QString::number(number)), All().GetForMasterID("m" + QString::number(number)),
                All().GetForLumbreID(number), All().GetForFileHash("file" + QByteArray::number(number)),
                All().GetForRasterHash("raster" + QByteArray::number(number))};
    }

    static std::shared_ptr<Release> AddRelease() { return Dbs::Releases().AddOrUpdate(std::make_shared<Release>()); }

    /// Adds an asset with these releases. Some of them may not exist.
    static std::shared_ptr<Asset> AddAssetWithReleases(AssetStatus status, const std::vector<QUuid>& releases) {
        // Sets the status as a plain field instead of calling `MoveToUploadQueue()`. This way, a
        // test can also begin with states outside the queue, such as `Revise` or `Submitted`.
        return AddAsset(AddBatch(BatchType::Photo), [&](AssetFields& f) {
            f.Status = status;
            for (const QUuid& id : releases)
                f.ReleaseRefs.Edit().Add(id);
        });
    }

    /// Adds three assets and puts them into the upload queue. Returns their IDs in the order of the queue.
    static std::vector<QUuid> QueueThreeAssets() {
        const auto batch = AddBatch(BatchType::Photo);
        // The assets are created in another order than they are queued: the third comes first. If
        // the queue were sorted by creation, the tests that use this helper would fail.
        const auto third = AddAsset(batch), first = AddAsset(batch), second = AddAsset(batch);
        // The order of these calls decides the upload order: the assets get the numbers 1, 2 and
        // 3.
        for (const auto& asset : {first, second, third})
            asset->MoveToUploadQueue(true);
        return {first->ID(), second->ID(), third->ID()};
    }
};

TEST_F(AssetsTest, AfterARestartAnAssetIsFoundByEachOfItsIDsAndHashes) {
    // The site Lumbre has given one of its assets the number 0, so this must be a valid ID.
    const QUuid id = AddAssetWithIDs(0)->ID();
    // Without a second asset, a lookup that ignores its argument and returns whatever is there
    // would pass, too.
    AddAssetWithIDs(1);
    Restart();
    const auto asset = All()[id];
    ASSERT_TRUE(asset);
    EXPECT_THAT(FindByEachID(0), testing::Each(asset));
    // Links in pages contain the ID without braces.
    EXPECT_EQ(All().GetForID(id.toString(QUuid::WithoutBraces)), asset);
    EXPECT_EQ(All().GetForID(id.toString()), nullptr) << "only the form without braces may be accepted";
}

TEST_F(AssetsTest, AnEmptyIDDoesNotFindAnAssetWithoutIDs) {
    AddAsset(AddBatch(BatchType::Photo));
    // As 0 is a valid number, an asset without a Lumbre ID needs a negative value to show this.
    constexpr int NoLumbreID = -1;
    EXPECT_EQ(All().GetForKRTID(""), nullptr);
    EXPECT_EQ(All().GetForMasterID(""), nullptr);
    EXPECT_EQ(All().GetForLumbreID(NoLumbreID), nullptr);
    EXPECT_EQ(All().GetForFileHash(""), nullptr);
}

TEST_F(AssetsTest, AnAssetWhoseIDsAndHashesChangeIsOnlyFoundByTheNewOnes) {
    // This asset has the IDs "k0", "m0" and 0, and the hashes "file0" and "raster0".
    const auto asset = AddAssetWithIDs(0);
    // The asset is already in the collection, so each of these three calls must also replace the
    // old value in the lookup.
    asset->SetKRTIDAndNotify("k1");
    asset->SetMasterIDAndNotify("m1");
    asset->SetLumbreIDAndNotify(1);
    // Storing a changed copy is the other way to change an asset.
    const auto copy = std::make_shared<Asset>(*asset);
    // The copy was made after the three calls above, so it already has the new IDs and differs
    // from the stored asset only in its hashes.
    copy->SetFileHash("file1");
    copy->SetRasterHash("raster1");
    // The copy has the same ID as the stored asset, so its values go into that asset. The lookups
    // below must return `asset`, not `copy`.
    All().AddOrUpdate(copy, false);
    EXPECT_THAT(FindByEachID(0), testing::Each(nullptr));
    EXPECT_THAT(FindByEachID(1), testing::Each(asset));
}

TEST_F(AssetsTest, ARemovedAssetIsNotFoundByAnyOfItsIDs) {
    const auto asset = AddAssetWithIDs(0);
    All().Remove(asset);
    EXPECT_THAT(FindByEachID(0), testing::Each(nullptr));
}

TEST_F(AssetsTest, IfOneOfTwoAssetsWithTheSameIDIsRemovedTheOtherIsFound) {
    const auto batch = AddBatch(BatchType::Photo);
    const auto setMasterID = [](AssetFields& f) { f.MasterID = "7"; };
    const auto first = AddAsset(batch, setMasterID), second = AddAsset(batch, setMasterID);
    // Either of the two assets is a valid result, so the test removes whichever it gets and
    // expects the other.
    const auto found = All().GetForMasterID("7");
    const auto other = found == first ? second : first;
    All().Remove(found);
    EXPECT_EQ(All().GetForMasterID("7"), other);
    // Now no asset has the ID "7" any more. An entry left over from the removed asset or from the
    // old ID of this one would show up in the next lookup.
    other->SetMasterIDAndNotify("8");
    EXPECT_EQ(All().GetForMasterID("7"), nullptr);
}

TEST_F(AssetsTest, StoringAnUnchangedAssetRaisesNoEventAndNeedsNoSave) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    // Adding the asset has changed the collection. Only after this save does `DiskDirty()` tell
    // something about the calls below.
    WaitFor(All().PersistToFile());
    int events = 0;
    // The unthrottled signal lets the test read the counter right after each call, without
    // waiting.
    const Connection on = All().CollectionChangedUnthrottled.connect([&](auto&) { ++events; });
    const auto unchangedCopy = std::make_shared<Asset>(*asset);
    EXPECT_EQ(All().AddOrUpdate(unchangedCopy, true), asset);
    EXPECT_EQ(events, 0);
    EXPECT_FALSE(All().DiskDirty());

    // The counterpart to the checks above: a real change must be noticed, which proves that the
    // counter and the flag work at all.
    asset->SetStatusAndNotify(AssetStatus::Queued);
    EXPECT_EQ(events, 1);
    EXPECT_TRUE(All().DiskDirty()) << "the new status won't be saved";
}

TEST_F(AssetsTest, ABatchKnowsItsAssetsAfterARestart) {
    const auto batch = AddBatch(BatchType::Photo);
    const QUuid batchID = batch->ID(), id = AddAsset(batch)->ID();
    Restart();
    // The batches are loaded before the assets, so the batch can be asked for its full set only
    // when both have been loaded.
    EXPECT_EQ(Dbs::Batches()[batchID]->AssetIDs(), QSet{id});
}

TEST_F(AssetsTest, ABatchKnowsThatAnAssetHasMovedToAnotherBatchOrWasRemoved) {
    const auto oldBatch = AddBatch(BatchType::Photo), newBatch = AddBatch(BatchType::Photo);
    const auto asset = AddAsset(oldBatch);
    const auto copy = std::make_shared<Asset>(*asset);
    copy->SetBatchID(newBatch->ID());
    // One call must update both batches: the old one loses the ID and the new one gains it.
    All().AddOrUpdate(copy, false);
    EXPECT_EQ(oldBatch->AssetIDs(), QSet<QUuid>());
    EXPECT_EQ(newBatch->AssetIDs(), QSet{asset->ID()});
    All().Remove(asset);
    EXPECT_EQ(newBatch->AssetIDs(), QSet<QUuid>());
}

TEST_F(AssetsTest, AtTheStartAssetsWithoutABatchMoveToARecoveryBatch) {
    const auto lostBatch = AddBatch(BatchType::Video);
    const QUuid id = AddAsset(lostBatch)->ID();
    AddAsset(lostBatch);
    // Removes only the batch. Its two assets stay in the catalogue and keep an ID that leads
    // nowhere.
    Dbs::Batches().Remove(lostBatch);
    Restart();
    const auto recoveryBatch = All()[id]->Batch();
    ASSERT_TRUE(recoveryBatch);
    EXPECT_EQ(recoveryBatch->Name(), "Recovered assets");
    // The lost batch can't be asked for its type any more, so the type must follow from the
    // assets.
    EXPECT_EQ(recoveryBatch->Type(), BatchType::Video);
    // Both assets came from the same lost batch and must share one recovery batch instead of
    // getting one each.
    EXPECT_EQ(recoveryBatch->AssetIDs().size(), 2);
    EXPECT_EQ(CountEvents(AppEvent::AssetsWithoutBatch), 2) << "the backend must get a report about each asset";
}

TEST_F(AssetsTest, ARecoveryBatchIsUsedAgainEvenIfTheUserHasRenamedIt) {
    // If the batch of an asset is missing at the start, the program moves the asset to a recovery batch.
    const auto lostBatch = AddBatch(BatchType::Video);
    const QUuid earlier = AddAsset(lostBatch)->ID();
    Dbs::Batches().Remove(lostBatch);
    Restart();
    const auto recoveryBatch = All()[earlier]->Batch();
    // After this, the name can't be used to recognise the recovery batch.
    recoveryBatch->Change([](BatchFields& f) { f.Name = "Found again"; });
    // The batch of this asset is missing, too.
    const QUuid later = AddAsset(lostBatch)->ID();
    Restart();
    EXPECT_EQ(All()[earlier]->BatchID(), recoveryBatch->ID());
    EXPECT_EQ(All()[later]->BatchID(), recoveryBatch->ID());
    // The count covers both restarts: one report for `earlier` from the first and one for `later`
    // from the second. A third would come from `earlier` if it hadn't kept its recovery batch.
    EXPECT_EQ(CountEvents(AppEvent::AssetsWithoutBatch), 2) << "the first asset was reported again";
}

TEST_F(AssetsTest, ANewCandidateNeverGetsTheIDOfALostOne) {
    // A candidate is a keyword that the agency's vocabulary lacks. Candidates get the IDs -1, -2 and so on.
    const qint32 lost = Dbs::Terms().FindOrAddTerm("grandmother")->ID();
    const QUuid id = AddAsset(AddBatch(BatchType::Photo), [&](AssetFields& f) { f.TermRefs.Add(lost); })->ID();
    WaitFor(Dbs::Assets().PersistToFile());
    // The file with the terms is lost, but the asset still refers to the candidate.
    Dbs::Terms().Clear();
    // Saves the emptied terms as well, so the next start finds an asset with a keyword ID that no
    // term has.
    Restart();
    ASSERT_EQ(All()[id]->TermRefs().IDs, std::vector{lost});
    // The IDs of candidates run downwards, so "less" means "newer". If `lost` is -1, the new
    // candidate must get -2 or lower. Counting from -1 again would give the asset a keyword that
    // it never had.
    EXPECT_LT(Dbs::Terms().FindOrAddTerm("harbour")->ID(), lost) << "the asset would get the keyword \"harbour\"";
}

TEST_F(AssetsTest, AtTheStartAssetsForgetReleasesThatNoLongerExist) {
    // The missing release comes first in the list, so the test also shows that the one behind it
    // survives the removal.
    const QUuid existing = AddRelease()->ID(), missing = QUuid::createUuid();
    const QUuid id = AddAssetWithReleases(AssetStatus::New, {missing, existing})->ID();
    Restart();
    EXPECT_EQ(All()[id]->ReleaseRefs().IDs(), std::vector{existing});
}

TEST_F(AssetsTest, AtTheStartAnAssetWithAMissingReleaseLeavesTheUploadQueue) {
    // The user wanted to submit the asset with this release, so the program must not submit it without.
    using enum AssetStatus;

    // Each queued state has its own counterpart outside the queue. Falling back to plain `Ready`
    // in all cases would lose what the asset was queued for.
    const struct {
        AssetStatus before, afterwards;
    } cases[] = {
        {.before = Queued, .afterwards = Ready},
        {.before = QueuedReleases, .afterwards = ReadyReleases},
        {.before = QueuedSubmit, .afterwards = ReadySubmit},
        {.before = QueuedResubmit, .afterwards = ReadyResubmit},
        // These two aren't in the queue.
        {.before = Revise, .afterwards = Revise},
        {.before = Submitted, .afterwards = Submitted},
    };

    const QUuid existing = AddRelease()->ID(), missing = QUuid::createUuid();
    std::vector<QUuid> ids;
    // One missing release is enough, even though the other one exists. `ids` is filled in the
    // order of `cases`, so the same index fits both below.
    for (const auto& [before, afterwards] : cases)
        ids.push_back(AddAssetWithReleases(before, {existing, missing})->ID());
    // This asset has the same status as the first case but no missing release, so it shows that
    // the releases alone make the difference.
    const QUuid complete = AddAssetWithReleases(Queued, {existing})->ID();
    Restart();
    for (size_t i = 0; i < ids.size(); ++i)
        EXPECT_EQ(All()[ids[i]]->Status(), cases[i].afterwards)
            << Enum<AssetStatus>::GetName(cases[i].before).toString().toStdString();
    ASSERT_EQ(All().UploadQueue().size(), 1) << "only the asset whose releases all exist may be left in the queue";
    EXPECT_EQ(All().UploadQueue().front()->ID(), complete);
}

TEST_F(AssetsTest, TheUserIsToldUntilTheNextSaveHowManyAssetsHaveLeftTheQueueForMissingReleases) {
    const QUuid missing = QUuid::createUuid(), alsoMissing = QUuid::createUuid();
    // This asset lacks two releases and the next one lacks one. The expected count is 2, not 3,
    // because assets are counted, not releases.
    const QUuid id = AddAssetWithReleases(AssetStatus::Queued, {missing, alsoMissing})->ID();
    AddAssetWithReleases(AssetStatus::QueuedSubmit, {missing});
    // Saves before it loads, so the file still contains the queued states. The new states exist
    // only in memory until the next save.
    Restart();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), 2);

    // The program is killed before it saves the catalogue. So the next start finds the same assets in the queue.
    Dbs::Close();
    // Loads without saving first, unlike `Restart()`, so the old states come back from the file
    // and the assets are taken out of the queue once more.
    Load();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), 2);
    EXPECT_EQ(All()[id]->Status(), AssetStatus::Ready);

    // This time, the catalogue is saved.
    Restart();
    // The file now contains the states outside the queue, so this start had nothing to take out
    // and the count begins at 0 again.
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), 0) << "the user is told about the same assets again";
    EXPECT_EQ(All()[id]->Status(), AssetStatus::Ready);
}

TEST_F(AssetsTest, IllustrationsBecomePhotosIfTheAccountMovesToQuarrinWhichAcceptsNoIllustrations) {
    const QUuid id = AddAsset(AddBatch(BatchType::Illustration))->ID();
    SetDomain("lumbre.example");
    // The first restart is the control: with this domain, an illustration stays what it is. The
    // domain is saved with the other settings and loaded before the assets.
    Restart();
    EXPECT_EQ(All()[id]->Type(), AssetType::Illustration);
    SetDomain("quarrin.example");
    Restart();
    EXPECT_EQ(All()[id]->Type(), AssetType::Photo);
}

TEST_F(AssetsTest, AssetsAreUploadedInTheOrderInWhichTheyWereQueuedEvenAfterARestart) {
    const std::vector<QUuid> queued = QueueThreeAssets();
    Restart();
    EXPECT_EQ(All().UploadQueue().size(), 3);
    for (const QUuid& id : queued) {
        // Doesn't take the asset out of the queue by itself. Without the change of the percentage
        // below, each pass would get the first asset again.
        const auto next = All().GetNextUploadAsset();
        ASSERT_TRUE(next);
        EXPECT_EQ(next->ID(), id);
        // The upload of this asset begins, so the next one is another.
        constexpr int BeginOfUploadPercent = 1;
        next->SetUploadPercentageAndNotify(BeginOfUploadPercent);
    }
    // The uploads of all three assets have begun, so none is left to start.
    EXPECT_EQ(All().GetNextUploadAsset(), nullptr);
}

TEST_F(AssetsTest, TheUploadSkipsAssetsThatWereDeletedOrTakenOutOfTheQueue) {
    const std::vector<QUuid> queued = QueueThreeAssets();
    All()[queued[0]]->SetIsDeletedAndNotify(true);
    EXPECT_EQ(All().GetNextUploadAsset()->ID(), queued[1]);
    // The first asset is still marked as deleted, so now both reasons to skip an asset apply at
    // once and only the third remains.
    All()[queued[1]]->RemoveFromUploadQueue();
    EXPECT_EQ(All().GetNextUploadAsset()->ID(), queued[2]);
}

TEST_F(AssetsTest, AnAssetThatIsQueuedAfterARestartGoesToTheEndOfTheQueue) {
    const std::vector<QUuid> queued = QueueThreeAssets();
    Restart();
    const auto first = All()[queued[0]];
    EXPECT_EQ(first->UploadOrder(), 1);
    first->RemoveFromUploadQueue();
    first->MoveToUploadQueue(true);
    // The new number must follow the highest one in use, which is 3. If counting began at 1 again
    // after the restart, the asset would be back at the front.
    EXPECT_EQ(first->UploadOrder(), 4) << "the three queued assets have the numbers 1 to 3";
}

TEST_F(AssetsTest, EachDamagedByteInTheFileOfTheCatalogueCostsAtMostOneAsset) {
    // If the damage doesn't allow the program to read the file at all, it loads the previous file instead. This test
    // checks the other case: the program reads the file, and skips the assets that it can't read.
    constexpr int AssetCount = 20, DamagedCopies = 1000, MaxDamagedBytes = 3;
    const auto batch = AddBatch(BatchType::Photo);
    for (int i = 0; i < AssetCount; ++i)
        AddAsset(batch, [&](AssetFields& f) { f.Title = QString::number(i); });
    WaitFor(All().PersistToFile());
    // The damage is done to the inflated content, which is then deflated again. So it reaches the
    // code that reads the assets instead of making the decompression fail.
    const QByteArray undamaged = InflateFile(ReadWholeFile(All().CurPath()));

    // Start to read many copies of the file. In each, one to three random bytes are changed. Every fifth copy also
    // lacks its end. The program must refuse to read these copies, because several assets may be missing.
    struct DamagedCopy {
        int damagedBytes;
        Assets assets = {};
        // Empty until the file of this copy has been written. As the last member, it is destroyed
        // before the `assets` that the task fills.
        std::optional<Task<bool>> reading = {};
    };

    // The fixed seed makes each run damage the same bytes, so a failure can be repeated.
    QRandomGenerator random(4711);
    // A deque doesn't move its elements when it grows at the end. This matters because tasks
    // already fill the `assets` of earlier copies while later ones are added.
    std::deque<DamagedCopy> copies;
    for (int i = 0; i < DamagedCopies; ++i) {
        DamagedCopy& copy = copies.emplace_back(1 + int(random.bounded(MaxDamagedBytes)));
        QByteArray bytes = undamaged;
        // Two changes can hit the same byte, and a random value can equal the old one. So
        // `damagedBytes` is the upper limit of the real damage, which is all that the check below
        // needs.
        for (int change = 0; change < copy.damagedBytes; ++change)
            bytes[random.bounded(bytes.size())] = char(random.generate());
        // The new length is below the old one, so at least one byte is cut off.
        if (i % 5 == 0)
            bytes.truncate(random.bounded(bytes.size()));
        const QString path = GetTempPath(QString::number(i));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(DeflateFile(bytes)) > 0);
        // Writes out what is still buffered. Otherwise, the reader might see an incomplete file.
        file.close();
        // Only starts the reading. The second loop waits for the results, so the files needn't be
        // read one after the other.
        copy.reading = copy.assets.ReadFromFile(path);
    }

    int readableCopies = 0;
    for (DamagedCopy& copy : copies)
        if (WaitFor(std::move(*copy.reading))) {
            ++readableCopies;
            // With three damaged bytes, for example, at least 17 of the 20 assets must be left.
            // Files that were refused aren't counted here.
            EXPECT_GE(copy.assets.Count(), AssetCount - copy.damagedBytes) << "a damaged byte has cost several assets";
        }
    // Of the 1000 copies, 200 lack their end and should be refused. So at least 500 of the other
    // 800 must be readable, or the check in the loop would say little.
    EXPECT_GE(readableCopies, DamagedCopies / 2) << "most damaged files couldn't be read at all";
}

TEST_F(AssetsTest, StoringAnUnchangedAssetDoesNotSetTheTimeOfItsLastChange) {
    ManualClock clock;
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    constexpr qint64 NeverChanged = 0, ElapsedMs = 5;
    // The clock must move before the copy is stored. Otherwise, a wrongly set time would be 0,
    // too, and look like no change.
    clock.Advance(ElapsedMs);
    const auto copy = std::make_shared<Asset>(*asset);
    EXPECT_EQ(All().AddOrUpdate(copy, false)->LastChangeTicks(), NeverChanged);
    copy->SetTitle("Another one");
    EXPECT_EQ(All().AddOrUpdate(copy, false)->LastChangeTicks(), ElapsedMs * DateTime::TicksPerMillisecond);
}

TEST_F(AssetsTest, AnAssetIsFoundByAPartOfItsTitleOrDescription) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    asset->SetTitle("Old Oak");
    asset->SetDescription("In the Mist");
    const auto isFound = [&](const QString& partOfTitle, const QString& partOfDescription) {
        return asset->HasTitleOrDescription(partOfTitle, partOfDescription, false);
    };
    // Upper and lower case don't matter: "OAK" is found in "Old Oak", while "elm" is in neither
    // text.
    EXPECT_TRUE(isFound("OAK", "elm")) << "one of the two texts must be enough";
    EXPECT_TRUE(isFound("", "mist"));
    EXPECT_FALSE(isFound("mist", "")) << "this word is only in the description";
}

TEST_F(AssetsTest, ASearchForEditableAssetsByTheirTitleIgnoresDeletedOnes) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    asset->SetTitle("Old Oak");
    constexpr bool OnlyIfEditable = true;
    EXPECT_TRUE(asset->HasTitleOrDescription("oak", "", OnlyIfEditable));
    asset->SetIsDeleted(true);
    EXPECT_FALSE(asset->HasTitleOrDescription("oak", "", OnlyIfEditable));
    // The deleted asset still matches by its title, so it was the flag that excluded it above.
    EXPECT_TRUE(asset->HasTitleOrDescription("oak", "", !OnlyIfEditable));
}

TEST_F(AssetsTest, APhotoMayMoveToABatchOfEditorialPhotosButNotOfIllustrations) {
    const auto photo = AddAsset(AddBatch(BatchType::Photo));
    // The two batches have different types, so comparing the types for equality would be too
    // strict. What counts is whether the batch takes photos.
    EXPECT_TRUE(photo->MayMoveToBatch(*AddBatch(BatchType::EditorialPhoto)));
    EXPECT_FALSE(photo->MayMoveToBatch(*AddBatch(BatchType::Illustration)));
}

TEST_F(AssetsTest, TheErrorsNominationsAndReleasesOfSeveralAssetsAreAddedUp) {
    const auto batch = AddBatch(BatchType::Photo);
    const auto plain = AddAsset(batch), special = AddAsset(batch);
    // A nomination is for the agency's premium collection, Tallisk Plus.
    special->SetTPlusNominated(true);
    // No release with this ID exists, so the sum must count the references of the asset, not the
    // releases found for them.
    special->Change([](AssetFields& f) { f.ReleaseRefs.Edit().Add(QUuid::createUuid()); });
    AssetAggr sums;
    sums.ClearAndAddAssets({plain, special});
    // Compares with the assets' own counts instead of fixed numbers, so the test doesn't depend on
    // which errors an asset without a title or keywords has.
    EXPECT_EQ(sums.ErrorCount(), plain->ErrorCount() + special->ErrorCount());
    EXPECT_EQ(sums.NominatedCount(), 1);
    EXPECT_EQ(sums.ReleaseCount(), 1);
    sums.RemoveAsset(*special);
    EXPECT_EQ(sums.ErrorCount(), plain->ErrorCount());
    EXPECT_EQ(sums.NominatedCount(), 0);
    EXPECT_EQ(sums.ReleaseCount(), 0);
}

TEST_F(AssetsTest, NewSumsAreReportedWhenTheyAreClearedAndWhenAllAssetsAreAdded) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    asset->SetTPlusNominated(true);
    AssetAggr sums;
    std::vector<int> reportedNominations;
    // Notes the sum at the moment of each report, which shows not only how often but also in which
    // state a change is reported.
    const Connection onChanged =
        sums.PropertyChanged.connect([&] { reportedNominations.push_back(sums.NominatedCount()); });
    constexpr bool ReportChange = true;
    // The sum is now 1, but nobody is told. The 0 in the next check therefore comes from the
    // clearing.
    sums.AddAsset(*asset, !ReportChange);
    EXPECT_EQ(reportedNominations, std::vector<int>());
    // Reports twice: 0 after the clearing and 2 after both additions, with no 1 in between. The
    // same asset is given twice and counts twice.
    sums.ClearAndAddAssets({asset, asset});
    EXPECT_EQ(reportedNominations, (std::vector{0, 2}));
    // Takes away one of the two entries of this asset, so 1 remains.
    sums.RemoveAsset(*asset);
    EXPECT_EQ(reportedNominations, (std::vector{0, 2, 1}));
}

TEST_F(AssetsTest, AnAverageIsTheTotalDividedByTheNumberOfItems) {
    AssetAggr sums;
    EXPECT_EQ(sums.CalcAverage(5), 0) << "without any item, the average must be 0";
    sums.AddItem();
    sums.AddItem();
    // 5 divided by 2 items is 2.5. A division of integers would give 2.
    EXPECT_EQ(sums.CalcAverage(5), Decimal::FromLiteral("2.5"));
}

} // namespace

} // namespace Velmora
