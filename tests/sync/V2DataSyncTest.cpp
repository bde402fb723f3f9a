#include "exchange/V2CatalogueWriter.h"
#include "runtime/AppEvent.h"
#include "submission/Releases.h"
#include "sync/Macro_ImportV2Data.h"
#include "sync/Macro_ImportV2Dates.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

/// Version 2 of the program stores the status of an asset as a number.
constexpr int NewStatus = 10, ReadyStatus = 20, PublishedStatus = 80;

class V2DataSyncTest : public SyncTest, protected V2CatalogueWriter {
protected:
    /// Writes the data of version 2: a new asset that has lost its file, a published asset, and an asset that is ready
    /// to be uploaded, with its file and a release.
    V2DataSyncTest() {
        EnableFlags({AdminFlag::AllowV2Import});
        WriteTerms();
        V2Release release;
        release.ID = 3;
        WriteRelease(release.ID);
        WritePicture(release.FilePath(), {200, 300}, Qt::white);
        V2Asset old;
        // In version 2, the IDs of assets that were not on the site Lumbre began with 0x8000000.
        for (const auto& [id, status] :
             {std::pair(0x8000001, NewStatus), {7, PublishedStatus}, {0x8000002, ReadyStatus}}) {
            old.ID = id;
            old.Status = status;
            if (status == ReadyStatus) {
                old.ReleaseIDs = {release.ID};
                WritePicture(old.FullResPath(), {2400, 1600}, Qt::blue);
            }
            WriteAsset(old);
            WritePicture(old.ThumbPath(), {120, 80}, Qt::blue);
        }
    }
};

TEST_F(V2DataSyncTest, ACancelledImportIsCompletedByTheNextSync) {
    // Version 2 of the program has three assets here. One still has its file, and also a release. The others can't be
    // uploaded any more. Cancel the sync as soon as the first asset has been imported.
    const Connection cancel = Dbs::Assets().CollectionChangedUnthrottled.connect([](const auto& change) {
        if (change.action == Assets::Change::Added && Dbs::Assets().Count() == 1)
            Macros::Sync().Cancel();
    });
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_TRUE(Platform().alerts.isEmpty()) << "the cancelled import was reported as finished";

    QuitAndStartAgain();
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 3);
    EXPECT_EQ(Dbs::Batches().Count(), 2);
    for (const auto& asset : Dbs::Assets()) {
        EXPECT_TRUE(asset->ThumbsExist());
        // The assets that can't be uploaded are in a portfolio batch, from which nothing can be uploaded.
        const bool canBeUploaded = asset->Status() == AssetStatus::Ready;
        EXPECT_EQ(asset->Batch()->IsPortfolio(), !canBeUploaded) << "the asset is in the wrong batch";
        EXPECT_EQ(asset->ReleaseCount(), canBeUploaded ? 1 : 0);
    }
    ASSERT_EQ(Dbs::Releases().Count(), 1);
    EXPECT_TRUE((*Dbs::Releases().begin())->ThumbsExist());
    EXPECT_EQ(Platform().alerts.size(), 1) << "the end of the import was not reported";
}

TEST_F(V2DataSyncTest, ASuccessfulImportIsReportedAndNeverRepeated) {
    Sync();
    Sync();
    EXPECT_EQ(Platform().alerts, QStringList{"The data of the older version has been imported."});
}

TEST_F(V2DataSyncTest, ADamagedTermFileStopsTheImportUntilTheNextSync) {
    // Without the file of terms, the imported assets would lack their keywords.
    constexpr bool IsComplete = false;
    WriteTerms(IsComplete);
    Sync();
    EXPECT_EQ(Dbs::Assets().Count() + Dbs::Releases().Count(), 0);
    EXPECT_EQ(CountEvents(AppEvent::OldFileUnreadable), 1);
    EXPECT_EQ(GetFailures().size(), 1);
    EXPECT_TRUE(Macro_ImportV2Data::CanBeImported()) << "the next sync won't try again";
}

TEST_F(V2DataSyncTest, AnAssetWithADamagedPictureIsReportedAndTheOthersAreImported) {
    // The older version has three undamaged assets. Add one whose file is no picture.
    V2Asset damaged;
    damaged.ID = 0x8000003;
    damaged.Status = ReadyStatus;
    WriteAsset(damaged);
    Write(damaged.FullResPath(), "no picture");
    Sync();
    constexpr int UndamagedCount = 3;
    EXPECT_EQ(Dbs::Assets().Count(), UndamagedCount);
    EXPECT_EQ(Platform().alerts, QStringList{"Not everything could be imported. Failed: 1. The history shows why."});
    EXPECT_EQ(GetFailures().size(), 1);
    EXPECT_FALSE(Macro_ImportV2Data::CanBeImported()) << "the next sync would import the same data again";
}

TEST_F(V2DataSyncTest, OldUploadDatesAreSentToTheBackendOnlyOnce) {
    // When the program has run for a minute, it sends the upload dates of assets from its older version, unless it has
    // sent them before. The timer ticks once a second, so simulate its 60th tick.
    for (const char* start : {"first start", "second start"}) {
        Env::Current().TickCount = 59;
        Env::HandleTimerTick();
        RunUntilSkippingPauses([] { return !Macros::ImportV2Dates().Running(); });
        EXPECT_EQ(CountEvents(AppEvent::OldUploadDates), 1) << "after the " << start;
    }
}

} // namespace

} // namespace Velmora
