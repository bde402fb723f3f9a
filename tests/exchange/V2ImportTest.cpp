#include "exchange/V2Import.h"

#include "catalogue/CatalogueTest.h"
#include "catalogue/Refs.h"
#include "exchange/V2CatalogueWriter.h"
#include "runtime/AppEvent.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "support/FullDisk.h"
#include "support/HungDrive.h"

#include <QFile>

namespace Velmora {

namespace {

/// The numbers that version 2 uses for the status of an asset.
constexpr qint32 Ready = 20, Active = 80, UnknownStatus = 90;

class V2ImportTest : public CatalogueTest, protected V2CatalogueWriter {
protected:
    void Import() {
        WaitFor(import_.ImportReleases({}));
        WaitFor(import_.ImportAssets({}));
    }

    std::shared_ptr<Batch> localBatch_ = AddBatch(BatchType::Photo);
    std::shared_ptr<Batch> portfolioBatch_ = AddBatch(BatchType::Photo, BatchStatus::Closed);
    V2Import import_{[this](BatchType, bool withFiles) { return withFiles ? localBatch_ : portfolioBatch_; }};
};

TEST_F(V2ImportTest, AssetsAreImportedWithTheirFilesAndReleases) {
    WriteRelease(3);
    V2Release release;
    release.ID = 3;
    WritePicture(release.FilePath(), {200, 300}, Qt::white);
    V2Asset old;
    old.ID = 7;
    old.Status = Ready;
    old.Title = "Harbour";
    old.Description = "<a href=x><img src=y></a>Boats<br/>at dawn";
    old.ReleaseIDs = {3, 4};
    WriteAsset(old);
    WritePicture(old.FullResPath(), {2400, 1600}, Qt::blue);
    // These files are skipped: the same picture again, an asset with an unknown status, a release in the folder of the
    // assets, and a file whose name isn't a number.
    old.ID = 8;
    WriteAsset(old);
    WritePicture(old.FullResPath(), {2400, 1600}, Qt::blue);
    old.ID = 9;
    old.Status = UnknownStatus;
    WriteAsset(old);
    WriteRecord("Assets", 10, V2Release::FileID, "");
    Write(V2Files::DataPathAccountDbs() + "/Assets/index.dat", "");

    Import();
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = *Dbs::Assets().begin();
    EXPECT_EQ(asset->Title(), "Harbour");
    EXPECT_EQ(asset->Description(), "Boats at dawn");
    EXPECT_EQ(asset->Status(), AssetStatus::Ready);
    EXPECT_EQ(asset->BatchID(), localBatch_->ID());
    EXPECT_EQ(asset->ReleaseCount(), 1);
    EXPECT_EQ(asset->ImageWidth(), 2400);
    EXPECT_TRUE(QFile::exists(asset->LocalCopyFilePath()) && asset->ThumbsExist());
    // The release, the asset, the same picture again and the release in the wrong folder.
    EXPECT_EQ(Dbs::History().AsList().size(), 4);
    EXPECT_EQ(CountEvents(AppEvent::OldAssetUnreadable), 1);
}

TEST_F(V2ImportTest, CopiedFilesAreFlushedToTheDisk) {
    HungDrive drive(Env::DataPathAccountAssets());
    drive.Resume();
    V2Asset old;
    old.ID = 7;
    old.Status = Ready;
    WriteAsset(old);
    WritePicture(old.FullResPath(), {2400, 1600}, Qt::blue);
    old.ID = 8;
    old.Status = Active;
    WriteAsset(old);
    WritePicture(old.ThumbPath(), {300, 200}, Qt::red);
    Import();
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    for (const auto& asset : Dbs::Assets()) {
        const QString copy =
            asset->Batch() == localBatch_ ? asset->LocalCopyFilePath() : asset->GetImagePath(ImgSize::Large);
        EXPECT_TRUE(HungDrive::GetFlushedFiles().contains(copy)) << copy.toStdString();
    }
}

TEST_F(V2ImportTest, IfTheDiskIsFullNoIncompleteCopyRemains) {
    V2Asset old;
    old.ID = 7;
    old.Status = Ready;
    WriteAsset(old);
    WritePicture(old.FullResPath(), {2400, 1600}, Qt::blue);
    {
        const FullDisk full(1000);
        Import();
    }
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(QDir(Img::GetFilePathForImgSize(ImgSize::Full)).entryList(QDir::Files), QStringList());
}

TEST_F(V2ImportTest, APictureThatIsTooSmallIsSkippedWithAHistoryEntry) {
    V2Asset old;
    old.Status = Ready;
    WriteAsset(old);
    WritePicture(old.FullResPath(), {2000, 1000}, Qt::blue);
    Import();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    ASSERT_EQ(Dbs::History().AsList().size(), 1);
    EXPECT_TRUE(Dbs::History().AsList()[0]->Result.startsWith("Skipped, image too small: 2"));
}

TEST_F(V2ImportTest, AssetsAreReadEvenIfTheirTagsHaveNoLengthOrAreDamaged) {
    // The tags of the first asset have no lengths, but -1. The second asset has a damaged tag.
    const QByteArray noLength = "ffffffff", oneMember = "01000000";
    const QByteArray tag = QByteArray(40, '0') + noLength + "03" + QByteArray("sea").toHex();
    V2Asset old;
    old.Status = Active;
    old.Downloads = 12;
    for (const QByteArray& tags :
         QByteArrayList{noLength + oneMember + noLength + tag, "09000000" + oneMember + "01000000" + "00"}) {
        ++old.ID;
        WriteAsset(old, QByteArray::fromHex(tags));
    }
    Import();
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    for (const auto& asset : Dbs::Assets())
        EXPECT_EQ(asset->V2Downloads(), 12);
    EXPECT_EQ(CountEvents(AppEvent::OldRecordDamaged), 1);
}

TEST_F(V2ImportTest, AnAssetInTheCatalogueGetsOnlyItsOldStatisticsAndUploadDate) {
    const DateTime shot(2012, 2, 2);
    const auto stored = AddAsset(portfolioBatch_, [&](AssetFields& f) {
        f.LumbreID = 7;
        f.ShootDate = shot;
        f.RawUploadedAt = DateTime(2015, 1, 1);
    });
    V2Asset old;
    old.ID = 7;
    old.Status = Active;
    old.Downloads = 12;
    old.Royalty = Decimal(34);
    old.UploadedAt = DateTime(2011, 1, 1);
    WriteAsset(old);
    Import();
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(stored->V2Downloads(), 12);
    EXPECT_EQ(stored->RawUploadedAt(), old.UploadedAt);
    EXPECT_EQ(stored->ShootDate(), shot);
}

TEST_F(V2ImportTest, UploadDatesAreReportedInGroupsOf500) {
    V2Asset old;
    old.Status = Active;
    for (old.ID = 1; old.ID <= 501; ++old.ID)
        WriteAsset(old);
    // An asset with such a high number isn't on Lumbre, so the program doesn't report its date.
    old.ID = 0x8000001;
    WriteAsset(old);
    QStringList sent;
    const Connection on = VL::Reported.connect([&](AppEvent event, auto&&, const QString& content) {
        if (event == AppEvent::OldUploadDates)
            sent << content;
    });
    WaitFor(ReportV2UploadDatesToBackend({}));
    ASSERT_EQ(sent.size(), 2);
    EXPECT_EQ(sent[0].count("],["), 499) << "the first report doesn't have 500 assets";
    EXPECT_EQ(sent[1].count(","), 6) << "the second report doesn't have one asset with seven values";
}

} // namespace

} // namespace Velmora
