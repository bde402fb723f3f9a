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

class AssetsTest : public CatalogueTest {
protected:
    Assets& All() { return Dbs::Assets(); }
};

TEST_F(AssetsTest, AssetsAreFoundByAllTheirIDsAndHashes) {
    const auto batch = AddBatch(BatchType::Photo);
    const auto id = AddAsset(batch, [](AssetFields& f) {
                        f.KRTID = "k1";
                        f.MasterID = "m1";
                        f.LumbreID = 0;
                        f.FileHash = "file1";
                        f.Raster.Edit().RasterHash = "raster1";
                    })->ID();
    AddAsset(batch);
    Restart();

    const auto asset = All()[id];
    // Looks for the asset by each ID and hash that ends with this number.
    const auto find = [&](const QString& number) {
        return std::vector{All().GetForKRTID("k" + number), All().GetForMasterID("m" + number),
                           All().GetForLumbreID(number.toInt() - 1), All().GetForFileHash("file" + number.toUtf8()),
                           All().GetForRasterHash("raster" + number.toUtf8())};
    };
    EXPECT_THAT(find("1"), testing::Each(asset));
    EXPECT_EQ(All().GetForID(id.toString(QUuid::WithoutBraces)), asset);
    EXPECT_EQ(All().GetForID(id.toString()), nullptr);
    // An empty ID must not find the other asset, which has no IDs.
    EXPECT_EQ(All().GetForKRTID(""), nullptr);
    EXPECT_EQ(All().GetForMasterID(""), nullptr);
    EXPECT_EQ(All().GetForLumbreID(-1), nullptr);
    EXPECT_EQ(All().GetForFileHash(""), nullptr);

    asset->SetCoreKRTID("k2");
    asset->SetCoreMasterID("m2");
    asset->SetCoreLumbreID(1);
    const auto copy = std::make_shared<Asset>(*asset);
    copy->SetFileHash("file2");
    copy->SetRasterHash("raster2");
    All().AddOrUpdate(copy, false);
    EXPECT_THAT(find("1"), testing::Each(nullptr));
    EXPECT_THAT(find("2"), testing::Each(asset));

    All().Remove(asset);
    EXPECT_THAT(find("2"), testing::Each(nullptr));
}

TEST_F(AssetsTest, IfOneOfTwoAssetsWithTheSameIDIsRemovedTheOtherIsFound) {
    const auto batch = AddBatch(BatchType::Photo);
    const auto setMasterID = [](AssetFields& f) { f.MasterID = "7"; };
    const auto first = AddAsset(batch, setMasterID);
    const auto second = AddAsset(batch, setMasterID);
    const auto found = All().GetForMasterID("7");
    const auto other = found == first ? second : first;
    All().Remove(found);
    EXPECT_EQ(All().GetForMasterID("7"), other);
    other->SetCoreMasterID("8");
    EXPECT_EQ(All().GetForMasterID("7"), nullptr);
}

TEST_F(AssetsTest, AnUpdateThatChangesNothingRaisesNoEvent) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    WaitFor(All().PersistToFile());
    int changes = 0;
    const Connection on = All().CollectionChangedUnthrottled.connect([&](auto&) { ++changes; });
    EXPECT_EQ(All().AddOrUpdate(std::make_shared<Asset>(*asset), true), asset);
    EXPECT_EQ(changes, 0);
    EXPECT_FALSE(All().DiskDirty());

    asset->SetCoreStatus(AssetStatus::Queued);
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(All().DiskDirty());
}

TEST_F(AssetsTest, ABatchKnowsItsAssetsAfterARestartAMoveAndADeletion) {
    const auto getAssets = [](const QUuid& batch) { return Dbs::Batches()[batch]->AssetIDs(); };
    const QUuid one = AddBatch(BatchType::Photo)->ID();
    const QUuid two = AddBatch(BatchType::Photo)->ID();
    const QUuid id = AddAsset(Dbs::Batches()[one])->ID();
    Restart();
    EXPECT_EQ(getAssets(one), QSet{id});

    const auto copy = std::make_shared<Asset>(*All()[id]);
    copy->SetBatchID(two);
    All().AddOrUpdate(copy, false);
    EXPECT_EQ(getAssets(one), QSet<QUuid>());
    EXPECT_EQ(getAssets(two), QSet{id});
    All().Remove(All()[id]);
    EXPECT_EQ(getAssets(two), QSet<QUuid>());
}

TEST_F(AssetsTest, AssetsWithoutABatchMoveToARecoveryBatch) {
    const auto lost = AddBatch(BatchType::Video);
    const QUuid id = AddAsset(lost)->ID();
    AddAsset(lost);
    Dbs::Batches().Remove(lost);
    Restart();
    const auto batch = All()[id]->Batch();
    ASSERT_TRUE(batch);
    EXPECT_EQ(batch->Name(), "Recovered assets");
    EXPECT_EQ(batch->Type(), BatchType::Video);
    EXPECT_EQ(batch->AssetIDs().size(), 2);
    EXPECT_EQ(CountEvents(AppEvent::AssetsWithoutBatch), 2);

    // The recovery batch is used again, even if the user has given it another name.
    batch->Change([](BatchFields& f) { f.Name = "Found again"; });
    const QUuid later = AddAsset(lost)->ID();
    Restart();
    EXPECT_EQ(All()[id]->BatchID(), batch->ID());
    EXPECT_EQ(All()[later]->BatchID(), batch->ID());
    EXPECT_EQ(CountEvents(AppEvent::AssetsWithoutBatch), 3);
}

TEST_F(AssetsTest, ANewCandidateNeverGetsTheIDOfALostOne) {
    const auto batch = AddBatch(BatchType::Photo);
    const qint32 lost = Dbs::Terms().FindOrAddTerm("grandmother")->ID();
    const QUuid id = AddAsset(batch, [&](AssetFields& f) { f.TermRefs.Add(lost); })->ID();
    WaitFor(Dbs::Assets().PersistToFile());
    Dbs::Terms().Clear();
    Restart();
    ASSERT_EQ(All()[id]->TermRefs().IDs, std::vector{lost});
    EXPECT_LT(Dbs::Terms().FindOrAddTerm("harbour")->ID(), lost);
}

TEST_F(AssetsTest, AssetsForgetReleasesThatNoLongerExist) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    const QUuid existing = Dbs::Releases().AddOrUpdate(std::make_shared<Release>())->ID();
    asset->Change([&](AssetFields& f) {
        f.ReleaseRefs.Edit().Add(QUuid::createUuid());
        f.ReleaseRefs.Edit().Add(existing);
    });
    Restart();
    EXPECT_EQ(All()[asset->ID()]->ReleaseRefs().IDs(), std::vector{existing});
}

TEST_F(AssetsTest, AssetsThatHaveLostAReleaseLeaveTheUploadQueue) {
    using enum AssetStatus;

    const struct {
        AssetStatus before, after;
    } cases[] = {
        {.before = Queued, .after = Ready},
        {.before = QueuedReleases, .after = ReadyReleases},
        {.before = QueuedSubmit, .after = ReadySubmit},
        {.before = QueuedResubmit, .after = ReadyResubmit},
        {.before = Revise, .after = Revise},
        {.before = Submitted, .after = Submitted},
    };

    constexpr int QueuedCases = 4;

    const auto batch = AddBatch(BatchType::Photo);
    const QUuid existing = Dbs::Releases().AddOrUpdate(std::make_shared<Release>())->ID();
    const auto add = [&](AssetStatus status, const std::vector<QUuid>& lostReleases) {
        return AddAsset(batch,
                        [&](AssetFields& f) {
                            f.Status = status;
                            f.ReleaseRefs.Edit().Add(existing);
                            for (const QUuid& id : lostReleases)
                                f.ReleaseRefs.Edit().Add(id);
                        })
            ->ID();
    };
    const QUuid complete = add(Queued, {});
    std::vector<QUuid> ids;
    for (const auto& [before, after] : cases)
        ids.push_back(add(before, {QUuid::createUuid(), QUuid::createUuid()}));
    const auto check = [&] {
        for (size_t i = 0; i < ids.size(); ++i)
            EXPECT_EQ(All()[ids[i]]->Status(), cases[i].after) << i;
        ASSERT_EQ(All().UploadQueue().size(), 1);
        EXPECT_EQ(All().UploadQueue().front()->ID(), complete);
    };
    Restart();
    check();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), QueuedCases);
    // If the program is killed before it saves, the next start must do the same again.
    Dbs::Close();
    Load();
    check();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), QueuedCases);
    Restart();
    check();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), 0) << "the user is told about the same assets again";
}

TEST_F(AssetsTest, IllustrationsBecomePhotosIfTheAccountMovesToQuarrin) {
    const QUuid id = AddAsset(AddBatch(BatchType::Illustration))->ID();
    Restart();
    EXPECT_EQ(All()[id]->Type(), AssetType::Illustration);
    SetDomain("quarrin.example");
    Restart();
    EXPECT_EQ(All()[id]->Type(), AssetType::Photo);
}

TEST_F(AssetsTest, AssetsAreUploadedInTheOrderInWhichTheyWereQueued) {
    const auto batch = AddBatch(BatchType::Photo);
    std::vector<QUuid> ids;
    for (int i = 0; i < 3; ++i)
        ids.push_back(AddAsset(batch)->ID());
    for (const int i : {2, 0, 1})
        All()[ids[i]]->MoveToUploadQueue(true);
    Restart();

    EXPECT_EQ(All().UploadQueue().size(), 3);
    const auto first = All().GetNextUploadAsset();
    EXPECT_EQ(first->ID(), ids[2]);
    first->SetCoreUploadPercentage(1);
    EXPECT_EQ(All().GetNextUploadAsset()->ID(), ids[0]);
    All()[ids[0]]->SetCoreIsDeleted(true);
    EXPECT_EQ(All().GetNextUploadAsset()->ID(), ids[1]);
    All()[ids[1]]->RemoveFromUploadQueue();
    EXPECT_EQ(All().GetNextUploadAsset(), nullptr);

    // The three assets got the numbers 1 to 3 before the restart.
    All()[ids[1]]->MoveToUploadQueue(true);
    EXPECT_EQ(All()[ids[1]]->UploadOrder(), 4);
}

TEST_F(AssetsTest, ADamagedFileLosesOnlyTheDamagedAssets) {
    constexpr int AssetCount = 20;
    const auto batch = AddBatch(BatchType::Photo);
    for (int i = 0; i < AssetCount; ++i)
        AddAsset(batch, [&](AssetFields& f) { f.Title = QString::number(i); });
    WaitFor(All().PersistToFile());
    const QByteArray undamaged = InflateFile(ReadWholeFile(All().CurPath()));

    QRandomGenerator random(4711);

    struct Attempt {
        int changedBytes;
        Assets assets = {};
        std::optional<Task<bool>> reading = {};
    };

    std::deque<Attempt> attempts;
    for (int i = 0; i < 1000; ++i) {
        Attempt& attempt = attempts.emplace_back(1 + int(random.bounded(3)));
        QByteArray damaged = undamaged;
        for (int change = 0; change < attempt.changedBytes; ++change)
            damaged[random.bounded(damaged.size())] = char(random.generate());
        if (i % 5 == 0)
            damaged.truncate(random.bounded(damaged.size()));
        const QString path = GetTempPath(QString::number(i));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(DeflateFile(damaged)) > 0);
        file.close();
        attempt.reading = attempt.assets.ReadFromFile(path);
    }
    int readable = 0;
    for (Attempt& attempt : attempts)
        if (WaitFor(std::move(*attempt.reading))) {
            ++readable;
            EXPECT_GE(attempt.assets.Count(), AssetCount - attempt.changedBytes)
                << "a changed byte cost more than one asset";
        }
    EXPECT_GE(readable, 500) << "most damaged files couldn't be read at all";
}

TEST_F(AssetsTest, OnlyARealChangeSetsTheTimeOfTheLastChange) {
    ManualClock clock;
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    clock.Advance(5);
    const auto copy = std::make_shared<Asset>(*asset);
    EXPECT_EQ(All().AddOrUpdate(copy, false)->LastChangeTicks(), 0);
    copy->SetTitle("Another one");
    EXPECT_EQ(All().AddOrUpdate(copy, false)->LastChangeTicks(), 5 * DateTime::TicksPerMillisecond);
}

TEST_F(AssetsTest, AnAssetIsFoundByAPartOfItsTitleOrDescription) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    asset->SetTitle("Old Oak");
    asset->SetDescription("In the Mist");
    EXPECT_TRUE(asset->HasTitleOrDescription("OAK", "elm", true));
    EXPECT_TRUE(asset->HasTitleOrDescription({}, "mist", true));
    EXPECT_FALSE(asset->HasTitleOrDescription("mist", {}, false));
    asset->SetIsDeleted(true);
    EXPECT_FALSE(asset->HasTitleOrDescription("oak", {}, true));
    EXPECT_TRUE(asset->HasTitleOrDescription("oak", {}, false));
}

TEST_F(AssetsTest, APhotoMayMoveToAnEditorialBatchButNotToIllustrations) {
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    EXPECT_TRUE(asset->MayMoveToBatch(*AddBatch(BatchType::EditorialPhoto)));
    EXPECT_FALSE(asset->MayMoveToBatch(*AddBatch(BatchType::Illustration)));
}

TEST_F(AssetsTest, AssetAggrCountsErrorsNominationsAndReleases) {
    const auto batch = AddBatch(BatchType::Photo);
    const auto plain = AddAsset(batch);
    const auto special = AddAsset(batch, [](AssetFields& f) { f.ReleaseRefs.Edit().Add(QUuid::createUuid()); });
    special->SetTPlusNominated(true);
    AssetAggr sums;
    // The errors, nominations and releases at each event.
    std::vector<std::array<int, 3>> reported;
    const Connection onChanged = sums.PropertyChanged.connect(
        [&] { reported.push_back({sums.ErrorCount(), sums.NominatedCount(), sums.ReleaseCount()}); });
    sums.AddAsset(*special, false);
    sums.ClearAndAddAssets({plain, special});
    sums.RemoveAsset(*special);
    const int errors = plain->ErrorCount();
    EXPECT_EQ(reported, (decltype(reported){{0, 0, 0}, {errors + special->ErrorCount(), 1, 1}, {errors, 0, 0}}));

    EXPECT_EQ(sums.CalcAverage(5), 0);
    sums.AddItem();
    sums.AddItem();
    EXPECT_EQ(sums.CalcAverage(5), Decimal::FromLiteral("2.5"));
}

} // namespace

} // namespace Velmora
