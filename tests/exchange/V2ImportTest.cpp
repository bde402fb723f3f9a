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
    /// Writes an asset that wasn't submitted yet, and its photo. Photos of the same size are equal.
    static void WriteReadyPhoto(V2Asset old, QSize size = {2400, 1600}) {
        old.Status = Ready;
        WriteAsset(old);
        WritePicture(old.FullResPath(), size, Qt::blue);
    }

    void Import() {
        WaitFor(import_.ImportReleases({}));
        WaitFor(import_.ImportAssets({}));
    }

    /// Gets the imported assets that weren't submitted yet. Their files are copied, too.
    std::shared_ptr<Batch> localBatch_ = AddBatch(BatchType::Photo);
    /// Gets the imported assets that are already on sale.
    std::shared_ptr<Batch> portfolioBatch_ = AddBatch(BatchType::Photo, BatchStatus::Closed);
    V2Import import_{[this](BatchType, bool withFiles) { return withFiles ? localBatch_ : portfolioBatch_; }};
};

TEST_F(V2ImportTest, AnAssetIsImportedWithItsFileAndItsRelease) {
    constexpr qint32 ReleaseID = 3, MissingReleaseID = 4;
    WriteRelease(ReleaseID);
    V2Release release;
    release.ID = ReleaseID;
    WritePicture(release.FilePath(), {200, 300}, Qt::white);
    V2Asset old;
    old.ID = 7;
    old.Title = "Harbour";
    old.Description = "<a href=x><img src=y></a>Boats<br/>at dawn";
    old.ReleaseIDs = {ReleaseID, MissingReleaseID};
    WriteReadyPhoto(old, {2400, 1600});

    Import();
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = *Dbs::Assets().begin();
    EXPECT_EQ(asset->Title(), "Harbour");
    EXPECT_EQ(asset->Description(), "Boats at dawn") << "HTML should be removed";
    EXPECT_EQ(asset->Status(), AssetStatus::Ready);
    EXPECT_EQ(asset->BatchID(), localBatch_->ID());
    EXPECT_EQ(asset->ReleaseCount(), 1);
    EXPECT_EQ(asset->ImageWidth(), 2400);
    EXPECT_TRUE(QFile::exists(asset->LocalCopyFilePath())) << "the asset has no copy of its file";
    EXPECT_TRUE(asset->ThumbsExist());
}

TEST_F(V2ImportTest, APhotoThatExistsTwiceIsImportedOnce) {
    V2Asset first, second;
    first.ID = 7;
    second.ID = 8;
    WriteReadyPhoto(first);
    WriteReadyPhoto(second);
    Import();
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(Dbs::History().AsList().size(), 2) << "the history doesn't say that the second photo was skipped";
}

TEST_F(V2ImportTest, AnAssetWithAnUnknownStatusIsSkippedWithoutAMessage) {
    // Version 2 stored the status of an asset as a number. The program ignores assets with a number that it doesn't
    // know.
    V2Asset old;
    old.ID = 9;
    old.Status = UnknownStatus;
    WriteAsset(old);
    Import();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Dbs::History().AsList().size(), 0);
    EXPECT_EQ(CountEvents(AppEvent::OldAssetUnreadable), 0);
}

TEST_F(V2ImportTest, AFileOfAnotherKindInTheFolderOfTheAssetsIsReportedAndSkipped) {
    // This file says that it contains a release.
    WriteRecord("Assets", 10, V2Release::FileID, "");
    Import();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Dbs::History().AsList().size(), 1) << "the history doesn't say that a file couldn't be read";
    EXPECT_EQ(CountEvents(AppEvent::OldAssetUnreadable), 1);
}

TEST_F(V2ImportTest, AFileWhoseNameIsNoNumberIsIgnored) {
    // Version 2 named the files of assets after their numbers.
    Write(V2Files::DataPathAccountDbs() + "/Assets/index.dat", "");
    Import();
    EXPECT_EQ(Dbs::History().AsList().size(), 0);
    EXPECT_EQ(CountEvents(AppEvent::OldAssetUnreadable), 0);
}

TEST_F(V2ImportTest, CopiedFilesAreFlushedSoThatTheyOutliveAPowerCut) {
    // After Resume, this drive responds normally. HungDrive still records which files the program flushes.
    HungDrive drive(Env::DataPathAccountAssets());
    drive.Resume();
    V2Asset notSubmitted, onSale;
    notSubmitted.ID = 7;
    WriteReadyPhoto(notSubmitted);
    onSale.ID = 8;
    onSale.Status = Active;
    WriteAsset(onSale);
    WritePicture(onSale.ThumbPath(), {300, 200}, Qt::red);
    Import();
    ASSERT_EQ(localBatch_->LocalAssetCount(), 1) << "this batch should have the asset that wasn't submitted";
    ASSERT_EQ(portfolioBatch_->LocalAssetCount(), 1) << "this batch should have the asset that is on sale";
    const QString photo = localBatch_->FirstAsset()->LocalCopyFilePath();
    EXPECT_TRUE(HungDrive::GetFlushedFiles().contains(photo));
    // Version 2 kept only a preview of an asset that is on sale.
    const QString preview = portfolioBatch_->FirstAsset()->GetImagePath(ImgSize::Large);
    EXPECT_TRUE(HungDrive::GetFlushedFiles().contains(preview));
}

TEST_F(V2ImportTest, IfTheDiskIsFullNoIncompleteCopyRemains) {
    // The import copies the photo of the old asset.
    V2Asset old;
    old.ID = 7;
    WriteReadyPhoto(old);
    {
        constexpr int FreeBytes = 1000;
        const FullDisk disk(FreeBytes);
        Import();
    }
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    const QDir copies(Img::GetFilePathForImgSize(ImgSize::Full));
    EXPECT_EQ(copies.entryList(QDir::Files), QStringList());
}

TEST_F(V2ImportTest, AnAssetWhosePhotoIsTooSmallIsSkippedAndTheHistorySaysWhy) {
    const QSize twoMegapixels(2000, 1000);
    WriteReadyPhoto(V2Asset(), twoMegapixels);
    Import();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    ASSERT_EQ(Dbs::History().AsList().size(), 1);
    const QString result = Dbs::History().AsList()[0]->Result;
    EXPECT_TRUE(result.startsWith("Skipped, image too small: 2")) << result.toStdString();
}

TEST_F(V2ImportTest, AnAssetIsReadEvenIfTheLengthOfItsTagsIsMissing) {
    // In version 2's file of an asset, the list of tags, each tag and its terms begin with their length in bytes. In
    // some files, all these lengths are -1. The program must still find the values behind the tags, such as the number
    // of downloads. All bytes are written as hexadecimal digits.
    const QByteArray missingLength = "ffffffff", tagCount = "01000000";
    const QByteArray idAndNumberOfTag(2 * 20, '0');
    // A text always begins with the number of its letters.
    const QByteArray terms = "03" + QByteArray("sea").toHex();
    const QByteArray tag = missingLength + idAndNumberOfTag + missingLength + terms;
    V2Asset old;
    old.ID = 1;
    old.Status = Active;
    old.Downloads = 12;
    WriteAsset(old, QByteArray::fromHex(missingLength + tagCount + tag));
    Import();
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(Dbs::Assets().AsList().at(0)->V2Downloads(), 12);
    EXPECT_EQ(CountEvents(AppEvent::OldRecordDamaged), 0) << "the tags were reported as damaged";
}

TEST_F(V2ImportTest, AnAssetIsReadEvenIfItsTagsAreDamaged) {
    // In version 2's file of an asset, the tags are in the middle. The program doesn't need them, but the values behind
    // them, such as the number of downloads. The only tag of this asset has one byte instead of more than 20.
    const QByteArray lengthOfList = "09000000", tagCount = "01000000", tagWithOneByte = "0100000000";
    V2Asset old;
    old.ID = 1;
    old.Status = Active;
    old.Downloads = 12;
    WriteAsset(old, QByteArray::fromHex(lengthOfList + tagCount + tagWithOneByte));
    Import();
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(Dbs::Assets().AsList().at(0)->V2Downloads(), 12);
    EXPECT_EQ(CountEvents(AppEvent::OldRecordDamaged), 1) << "the damaged tags weren't reported";
}

TEST_F(V2ImportTest, AnAssetThatIsAlreadyInTheCatalogueGetsOnlyItsOldStatisticsAndUploadDate) {
    // The number on the site Lumbre shows that both are the same asset.
    constexpr qint32 Number = 7;
    const DateTime shootDate(2012, 2, 2);
    const auto stored = AddAsset(portfolioBatch_, [&](AssetFields& f) {
        f.LumbreID = Number;
        f.ShootDate = shootDate;
        f.RawUploadedAt = DateTime(2015, 1, 1);
    });
    V2Asset old;
    old.ID = Number;
    old.Status = Active;
    old.Downloads = 12;
    old.UploadedAt = DateTime(2011, 1, 1);
    WriteAsset(old);
    Import();
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(stored->V2Downloads(), 12);
    EXPECT_EQ(stored->RawUploadedAt(), old.UploadedAt);
    EXPECT_EQ(stored->ShootDate(), shootDate) << "the old asset has no such date, and mustn't delete it";
}

TEST_F(V2ImportTest, UploadDatesAreReportedToOurBackendInGroupsOf500) {
    QStringList reports;
    const Connection onReport = VL::Reported.connect([&](AppEvent event, auto&&, const QString& content) {
        if (event == AppEvent::OldUploadDates)
            reports << content;
    });
    V2Asset old;
    old.Status = Active;
    for (old.ID = 1; old.ID <= 501; ++old.ID)
        WriteAsset(old);
    // An asset with such a high number isn't on Lumbre, so the program doesn't report its date.
    old.ID = 0x8000001;
    WriteAsset(old);

    // A report has a list of seven values for each asset: "[[1,0,…],[2,0,…]]".
    WaitFor(ReportV2UploadDatesToBackend({}));
    ASSERT_EQ(reports.size(), 2);
    const auto countAssets = [](const QString& report) { return report.count("[") - 1; };
    EXPECT_EQ(countAssets(reports[0]), 500);
    EXPECT_EQ(countAssets(reports[1]), 1);
    EXPECT_EQ(reports[1].split(',').size(), 7);
}

} // namespace

} // namespace Velmora
