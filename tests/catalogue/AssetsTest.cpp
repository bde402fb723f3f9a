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
    const auto findsBy = [&](const QString& suffix) {
        return std::vector{All().GetForKRTID("k" + suffix), All().GetForMasterID("m" + suffix),
                           All().GetForLumbreID(suffix.toInt() - 1), All().GetForFileHash("file" + suffix.toUtf8()),
                           All().GetForRasterHash("raster" + suffix.toUtf8())};
    };
    EXPECT_THAT(findsBy("1"), testing::Each(asset));
    EXPECT_EQ(All().GetForID(id.toString(QUuid::WithoutBraces)), asset);
    EXPECT_EQ(All().GetForID(id.toString()), nullptr);
    // Those without a number have nothing in common.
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
    EXPECT_THAT(findsBy("1"), testing::Each(nullptr));
    EXPECT_THAT(findsBy("2"), testing::Each(asset));

    All().Remove(asset);
    EXPECT_THAT(findsBy("2"), testing::Each(nullptr));
}

TEST_F(AssetsTest, IfOneOfTwoAssetsWithTheSameIDIsRemovedTheOtherIsFound) {
    const auto batch = AddBatch(BatchType::Photo);
    const auto sameNumber = [](AssetFields& f) { f.MasterID = "7"; };
    const auto first = AddAsset(batch, sameNumber);
    const auto second = AddAsset(batch, sameNumber);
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
    const auto ids = [](const QUuid& batch) { return Dbs::Batches()[batch]->AssetIDs(); };
    const QUuid one = AddBatch(BatchType::Photo)->ID();
    const QUuid two = AddBatch(BatchType::Photo)->ID();
    const QUuid id = AddAsset(Dbs::Batches()[one])->ID();
    Restart();
    EXPECT_EQ(ids(one), QSet{id});

    const auto copy = std::make_shared<Asset>(*All()[id]);
    copy->SetBatchID(two);
    All().AddOrUpdate(copy, false);
    EXPECT_EQ(ids(one), QSet<QUuid>());
    EXPECT_EQ(ids(two), QSet{id});
    All().Remove(All()[id]);
    EXPECT_EQ(ids(two), QSet<QUuid>());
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

    // Its name may be in another language by the next time, or the user's own.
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
    const QUuid held = Dbs::Releases().AddOrUpdate(std::make_shared<Release>())->ID();
    asset->Change([&](AssetFields& f) {
        f.ReleaseRefs.Edit().Add(QUuid::createUuid());
        f.ReleaseRefs.Edit().Add(held);
    });
    Restart();
    EXPECT_EQ(All()[asset->ID()]->ReleaseRefs().IDs(), std::vector{held});
}

TEST_F(AssetsTest, AssetsThatHaveLostAReleaseLeaveTheUploadQueue) {
    using enum AssetStatus;

    const struct {
        AssetStatus before, after;
    } cases[] = {
        {Queued, Ready},  {QueuedReleases, ReadyReleases}, {QueuedSubmit, ReadySubmit}, {QueuedResubmit, ReadyResubmit},
        {Revise, Revise}, {Submitted, Submitted},
    };

    const auto batch = AddBatch(BatchType::Photo);
    const QUuid held = Dbs::Releases().AddOrUpdate(std::make_shared<Release>())->ID();
    const auto add = [&](AssetStatus status, const std::vector<QUuid>& lost) {
        return AddAsset(batch,
                        [&](AssetFields& f) {
                            f.Status = status;
                            f.ReleaseRefs.Edit().Add(held);
                            for (const QUuid& id : lost)
                                f.ReleaseRefs.Edit().Add(id);
                        })
            ->ID();
    };
    const QUuid whole = add(Queued, {});
    std::vector<QUuid> ids;
    for (const auto& [before, after] : cases)
        ids.push_back(add(before, {QUuid::createUuid(), QUuid::createUuid()}));
    const auto check = [&] {
        for (size_t i = 0; i < ids.size(); ++i)
            EXPECT_EQ(All()[ids[i]]->Status(), cases[i].after) << i;
        ASSERT_EQ(All().UploadQueue().size(), 1);
        EXPECT_EQ(All().UploadQueue().front()->ID(), whole);
    };
    Restart();
    check();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), 4);
    // The program is killed before it saves.
    Dbs::Close();
    Load();
    check();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), 4);
    Restart();
    check();
    EXPECT_EQ(All().UnqueuedForMissingReleaseCount(), 0) << "the user knows";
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

    // Numbers go on behind those of earlier runs.
    All()[ids[1]]->MoveToUploadQueue(true);
    EXPECT_EQ(All()[ids[1]]->UploadOrder(), 4);
}

TEST_F(AssetsTest, ADamagedFileLosesOnlyTheDamagedAssets) {
    const auto batch = AddBatch(BatchType::Photo);
    for (int i = 0; i < 20; ++i)
        AddAsset(batch, [&](AssetFields& f) { f.Title = QString::number(i); });
    WaitFor(All().PersistToFile());
    const QByteArray whole = InflateFile(ReadWholeFile(All().CurPath()));

    QRandomGenerator random(4711);

    struct Round {
        int changes;
        Assets read = {};
        std::optional<Task<bool>> reading = {};
    };

    std::deque<Round> rounds;
    for (int i = 0; i < 1000; ++i) {
        Round& round = rounds.emplace_back(1 + int(random.bounded(3)));
        QByteArray damaged = whole;
        for (int change = 0; change < round.changes; ++change)
            damaged[random.bounded(damaged.size())] = char(random.generate());
        if (i % 5 == 0)
            damaged.truncate(random.bounded(damaged.size()));
        const QString path = GetTempPath(QString::number(i));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(DeflateFile(damaged)) > 0);
        file.close();
        round.reading = round.read.ReadFromFile(path);
    }
    int readable = 0;
    for (Round& round : rounds)
        if (WaitFor(std::move(*round.reading))) {
            ++readable;
            EXPECT_GE(round.read.Count(), 20 - round.changes);
        }
    EXPECT_GE(readable, 500);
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

    EXPECT_TRUE(asset->MayMoveToBatch(*AddBatch(BatchType::EditorialPhoto)));
    EXPECT_FALSE(asset->MayMoveToBatch(*AddBatch(BatchType::Illustration)));
}

TEST_F(AssetsTest, AssetAggrCountsErrorsNominationsAndReleases) {
    const auto batch = AddBatch(BatchType::Photo);
    const auto plain = AddAsset(batch);
    const auto special = AddAsset(batch, [](AssetFields& f) { f.ReleaseRefs.Edit().Add(QUuid::createUuid()); });
    special->SetTPlusNominated(true);
    AssetAggr tally;
    std::vector<std::array<int, 3>> told;
    const Connection onChanged = tally.PropertyChanged.connect(
        [&] { told.push_back({tally.ErrorCount(), tally.NominatedCount(), tally.ReleaseCount()}); });
    tally.AddAsset(*special, false);
    tally.ClearAndAddAssets({plain, special});
    tally.RemoveAsset(*special);
    const int errors = plain->ErrorCount();
    EXPECT_EQ(told, (decltype(told){{0, 0, 0}, {errors + special->ErrorCount(), 1, 1}, {errors, 0, 0}}));

    EXPECT_EQ(tally.CalcAverage(5), 0);
    tally.AddItem();
    tally.AddItem();
    EXPECT_EQ(tally.CalcAverage(5), Decimal::FromLiteral("2.5"));
}

} // namespace

} // namespace Velmora
