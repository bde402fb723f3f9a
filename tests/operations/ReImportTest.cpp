#include "catalogue/Assets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/CommonFieldRules.h"
#include "support/SampleUploads.h"
#include "support/TestWorld.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QImage>
#include <QThread>

namespace Velmora {

namespace {

class ReImportTest : public TestWorld {
protected:
    ReImportTest() {
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        AllowCommonFields();
        Macros::Init();
        Dbs::Batches().AddOrUpdate(batch_);
        WaitFor(Macros::AddAssets().ImportAsync(batch_, {PaintPhoto("sea.jpg")}));
        asset = *Dbs::Assets().begin();
    }

    ~ReImportTest() override { Macros::Close(); }

    QString PaintPhoto(const QString& name, int width = 2000, int height = 1500) {
        QImage picture(width, height, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        EXPECT_TRUE(picture.save(GetTempPath(name), "JPEG"));
        return GetTempPath(name);
    }

    /// Replaces the file of the asset. Returns the result in the history.
    QString Replace(const QString& path) {
        const auto before = Dbs::History().AsList().size();
        Macros::ReImportAsset().Request(asset->ID(), path);
        EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        return Dbs::History().AsList().size() > before ? Dbs::History().AsList().back()->Result : "nothing";
    }

    /// Does what happens when the user changes the type of the asset's batch: the program moves all assets of the batch
    /// to the same batch again, which changes their type.
    void ChangeBatchToIllustrations() const {
        asset->Batch()->Change([](BatchFields& f) { f.Type = BatchType::Illustration; });
        WaitFor(Macros::MoveAssets().MoveAsync({asset}, asset->Batch()));
    }

    /// Waits until a replacement begins again because the type of the asset has changed. The program makes previews of
    /// the new file, deletes them because they are those of a photo, and makes them again for an illustration. So this
    /// function waits until they have appeared and vanished. The pool makes and deletes them while this thread sleeps,
    /// so that this function can't miss any of these states.
    void WaitUntilReplacementBeginsAgain() const {
        const QString previewFolder = QFileInfo(asset->LargeThumbFilePath()).path();
        constexpr int PreviewsOfOldFile = 1;
        const auto hasNewPreview = [&] {
            return QDir(previewFolder).entryList(QDir::Files).size() > PreviewsOfOldFile;
        };
        for (const bool isWaitingForPreview : {true, false}) {
            QDeadlineTimer end(std::chrono::minutes(2));
            while (hasNewPreview() != isWaitingForPreview && !end.hasExpired()) {
                QCoreApplication::processEvents();
                QThread::msleep(50);
            }
            EXPECT_FALSE(end.hasExpired()) << "the replacement didn't begin again";
        }
    }

    static QByteArray ReadBytes(const QString& path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    std::shared_ptr<Asset> asset;

private:
    std::shared_ptr<Batch> batch_ = std::make_shared<Batch>();
};

TEST_F(ReImportTest, ANewFileReplacesTheOldFileItsCopyAndItsPreview) {
    const QString path = PaintPhoto("sea 2.jpg", 3000, 2000);
    EXPECT_EQ(Replace(path), "File replaced");
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the file was added as a second asset";
    EXPECT_EQ(asset->FileOrigPath(), path);
    EXPECT_EQ(asset->FileSize(), QFileInfo(path).size());
    EXPECT_EQ(asset->ImageWidth(), 3000);
    EXPECT_EQ(QImage(asset->LargeThumbFilePath()).size(), QSize(800, 533));
    // FilePath() is the file that will be uploaded. By default, this is a copy.
    EXPECT_NE(asset->FilePath(), path) << "the asset has no copy of the new file";
    EXPECT_EQ(ReadBytes(asset->FilePath()), ReadBytes(path));
}

TEST_F(ReImportTest, TheMetadataAndEditsDuringAReplacementStay) {
    asset->SetTitle("The sea");
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("sea 2.jpg"));
    asset->SetDescription("Wide");
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(Dbs::History().AsList().back()->Result, "File replaced");
    EXPECT_EQ(asset->Title(), "The sea");
    EXPECT_EQ(asset->Description(), "Wide");
}

TEST_F(ReImportTest, TheNewFileOfAnUploadedAssetIsMarkedForUpload) {
    // An asset with an ID on the portal was uploaded. At first, the portal has all its data.
    asset->SetKRTID("7");
    asset->SetStockDirty(false);
    Replace(PaintPhoto("sea 2.jpg", 3000, 2000));
    EXPECT_TRUE(asset->StockDirty()) << "the asset isn't marked as changed";
    EXPECT_TRUE(asset->ReImported()) << "the asset isn't marked as having a new file";
}

TEST_F(ReImportTest, IfCopiesAreSwitchedOffTheNewOriginalIsUploadedInsteadOfTheOldCopy) {
    ASSERT_NE(asset->FilePath(), asset->FileOrigPath()) << "the asset should have a copy of its old file";
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const QString path = PaintPhoto("sea 2.jpg", 3000, 2000);
    EXPECT_EQ(Replace(path), "File replaced");
    // FilePath() is the file that will be uploaded.
    EXPECT_EQ(asset->FilePath(), path);
}

TEST_F(ReImportTest, AnAssetsFileCanBeReplacedByItsOwnCopy) {
    // The program deletes the old copy during a replacement. Here, this copy is also the new file. So it must be copied
    // first, even if the user has switched copies off.
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const QByteArray photo = ReadBytes(asset->FilePath());
    EXPECT_EQ(Replace(asset->FilePath()), "File replaced");
    EXPECT_EQ(ReadBytes(asset->FilePath()), photo);
}

TEST_F(ReImportTest, AnAssetThatIsMadeFromAnothersCopyKeepsItsFileWhenTheOtherIsDeleted) {
    // The program deletes an asset together with its copy. So the second asset needs a copy of its own, even if the
    // user has switched copies off.
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const QByteArray photo = ReadBytes(asset->FilePath());
    WaitFor(Macros::AddAssets().ImportAsync(asset->Batch(), {asset->FilePath()}));
    const auto second = Dbs::Assets().AsList().back();
    ASSERT_NE(second, asset);
    asset->Delete();
    WaitForPoolWork();
    EXPECT_EQ(ReadBytes(second->FilePath()), photo);
}

TEST_F(ReImportTest, AnAssetsFileCanBeReplacedByItsOwnCopyIfTheDataFolderIsALink) {
    // Users link this folder to a larger disk. It contains the asset's copy, FilePath(), which is also the new file
    // here. The program deletes the old copy during a replacement. So it must notice through the link that this is the
    // same file, and copy it first, even if the user has switched copies off.
    ASSERT_TRUE(QDir().rename(Env::DataPathAccount(), GetTempPath("elsewhere")));
    ASSERT_TRUE(QFile::link(GetTempPath("elsewhere"), Env::DataPathAccount()));
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const QByteArray photo = ReadBytes(asset->FilePath());
    EXPECT_EQ(Replace(asset->FilePath()), "File replaced");
    EXPECT_TRUE(ReadBytes(asset->FilePath()) == photo);
}

TEST_F(ReImportTest, AFileThatIsTooSmallIsRefusedAndChangesNothing) {
    const auto before = asset->SharedData();
    const QByteArray copy = ReadBytes(asset->FilePath()), preview = ReadBytes(asset->LargeThumbFilePath());
    const QString refusal = "The file could not be replaced: The image is too small. It needs at least 3 MP.";
    EXPECT_EQ(Replace(PaintPhoto("small.jpg", 1000, 1000)), refusal);
    ASSERT_EQ(Platform().alerts.size(), 1) << "without an alert, the user would believe that the new file is uploaded";
    EXPECT_TRUE(Platform().alerts[0].contains("• small.jpg: " + refusal)) << Platform().alerts[0].toStdString();
    EXPECT_EQ(asset->SharedData(), before);
    EXPECT_TRUE(ReadBytes(asset->FilePath()) == copy) << "the asset's copy has changed";
    EXPECT_TRUE(ReadBytes(asset->LargeThumbFilePath()) == preview) << "the asset's preview has changed";
}

TEST_F(ReImportTest, AVideoCannotReplaceAPhoto) {
    const auto before = asset->SharedData();
    EXPECT_EQ(Replace(GetTempPath("clip.mov")), "Only a JPEG file can replace this photo.");
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(asset->SharedData(), before);
}

TEST_F(ReImportTest, TheFileOfASubmittedAssetCannotBeReplaced) {
    asset->SetStatusAndNotify(AssetStatus::Submitted);
    EXPECT_EQ(Replace(PaintPhoto("good.jpg")), "The file of this asset cannot be replaced in its current status.");
}

TEST_F(ReImportTest, IfAPhotoBecomesAnIllustrationDuringItsReplacementTheNewFileIsItsJpegFile) {
    // A photo has its file in FileOrigPath. An illustration has its vector file there, and its JPEG file in
    // RasterOrigPath. The photo becomes an illustration during the first of two replacements. So both must store their
    // file in RasterOrigPath.
    const QString path = PaintPhoto("sea 2.jpg", 3000, 2000);
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("sea 1.jpg"));
    Macros::ReImportAsset().Request(asset->ID(), path);
    ChangeBatchToIllustrations();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(asset->RasterOrigPath(), path) << "the illustration doesn't have the new file as its JPEG file";
    EXPECT_EQ(asset->FileOrigPath(), "") << "the photo became the illustration's vector file";
    EXPECT_EQ(asset->ImageWidth(), 3000);
}

TEST_F(ReImportTest, ACancelledReplacementKeepsTheOldFileAndAnAlertSaysSo) {
    const auto before = asset->SharedData();
    const QByteArray copy = ReadBytes(asset->FilePath());
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("good.jpg"));
    Macros::ReImportAsset().Cancel();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(asset->SharedData(), before);
    EXPECT_TRUE(ReadBytes(asset->FilePath()) == copy) << "the asset's copy has changed";

    // The program cancels replacements when it quits. It then calls this function.
    Macros::ReImportAsset().ShowFailures();
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::NotReplacedBecauseClosed, "sea.jpg")));
}

TEST_F(ReImportTest, AFileThatChangesBeforeItIsReadReplacesNothing) {
    // The second file has to wait until the first one has replaced the asset's file. Meanwhile, the user puts another
    // memory card in.
    const QString first = PaintPhoto("first.jpg"), second = PaintPhoto("second.jpg");
    Macros::ReImportAsset().Request(asset->ID(), first);
    Macros::ReImportAsset().Request(asset->ID(), second);
    ASSERT_TRUE(RunUntil([&] { return asset->FileOrigPath() == first; }));
    PaintPhoto("second.jpg", 3000, 2000);
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(asset->FileOrigPath(), first);
    EXPECT_EQ(asset->ImageWidth(), 2000);
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].contains("second.jpg: ")
                && Platform().alerts[0].endsWith(Env::rsc(Phrase::FileChangedSinceChosen)))
        << Platform().alerts[0].toStdString();
}

TEST_F(ReImportTest, AnAssetThatIsDeletedDuringItsReplacementStaysDeleted) {
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("good.jpg"));
    asset->Delete();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 0) << "the replacement has stored the asset again";
}

TEST_F(ReImportTest, AnAssetThatIsDeletedDuringTheSecondAttemptToReplaceItsFileStaysDeleted) {
    // If the type of the asset changes during a replacement, the program begins again.
    const auto countMarkers = [] { return QDir(Env::DataPathAccountAssets()).entryList({"*.unowned"}).size(); };
    const auto markersBefore = countMarkers();
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("good.jpg"));
    // The program marks the files that it is going to write, and then reads the new photo.
    ASSERT_TRUE(RunUntil([&] { return countMarkers() > markersBefore; }));
    asset->Change([](AssetFields& f) { f.Type = AssetType::Illustration; });
    WaitUntilReplacementBeginsAgain();
    asset->Delete();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 0) << "the replacement has stored the asset again";
}

/// Replaces files of an illustration that has a vector file and a JPEG file.
class ReImportIllustrationTest : public ReImportTest {
protected:
    ReImportIllustrationTest() {
        for (const char* folder : {"old", "new", "other"})
            EXPECT_TRUE(QDir().mkpath(GetTempPath(folder)));
        WriteVectorFile("old/sun.eps");
        PaintPhoto("old/sun.jpg", 2800, 1900);
        Import({"old/sun.eps", "old/sun.jpg"});
    }

    void Import(QStringList files) {
        for (QString& file : files)
            file = GetTempPath(file);
        WaitFor(Macros::AddAssets().ImportAsync(drawings_, files));
        asset = Dbs::Assets().AsList().back();
        SampleUploads::FillInMetadata(asset, "The sun");
        asset->MoveToUploadQueue(true);
        ASSERT_EQ(asset->Status(), AssetStatus::Queued);
        Dbs::History().Clear();
        Platform().notes.clear();
    }

    /// Writes a vector file whose content depends on its name, so that all files differ.
    QString WriteVectorFile(const QString& name) {
        SampleUploads::WriteFile(GetTempPath(name), "%!PS " + name.toUtf8());
        return GetTempPath(name);
    }

    /// Returns the paths of the asset's vector file and JPEG file. Adds "not" to a path if an upload would send another
    /// file.
    QStringList ListFiles() const {
        const auto name = [&](const QString& path, const QString& upload, const QByteArray& hash) {
            const QByteArray bytes = ReadBytes(path);
            const bool isWhole = ReadBytes(upload) == bytes && SampleUploads::ComputeDigest(bytes) == hash;
            return isWhole ? QDir(GetTempPath()).relativeFilePath(path) : "not " + path;
        };
        return {name(asset->FileOrigPath(), asset->FilePath(), asset->FileHash()),
                name(asset->RasterOrigPath(), asset->RasterPath(), asset->RasterHash())};
    }

private:
    std::shared_ptr<Batch> drawings_ = SampleUploads::AddBatch("Drawings", BatchType::Illustration);
};

TEST_F(ReImportIllustrationTest, IfBothFilesWereExportedAgainTheUserChoosesOnlyOne) {
    // An illustration has a vector file and a JPEG file.
    int version = 0;
    for (const char* chosenFile : {"old/sun.eps", "old/sun.jpg"}) {
        SCOPED_TRACE(chosenFile);
        Import({"old/sun.eps", "old/sun.jpg"});
        ++version;
        SampleUploads::WriteFile(GetTempPath("old/sun.eps"), "%!PS new version " + QByteArray::number(version));
        PaintPhoto("old/sun.jpg", 3000 + version, 1900);
        Replace(GetTempPath(chosenFile));
        EXPECT_EQ(ListFiles(), QStringList({"old/sun.eps", "old/sun.jpg"}));
        EXPECT_EQ(Platform().notes, QStringList("Files replaced with sun.eps, sun.jpg"));
        EXPECT_EQ(Dbs::History().AsList().size(), 2u) << "the history doesn't have a line for each new file";
        EXPECT_EQ(Platform().alerts, QStringList());
        EXPECT_EQ(asset->Status(), AssetStatus::Queued) << "the asset has left the upload queue";
    }
}

TEST_F(ReImportIllustrationTest, IfOnlyOneFileIsInANewFolderAnAlertNamesTheOther) {
    // An illustration has a vector file and a JPEG file. If only one of them is replaced, the two may not match. So
    // the asset also leaves the upload queue.
    const struct {
        const char* newFile;
        const char* otherFile;
        QStringList expectedFiles;
    } cases[] = {
        {.newFile = "sun.eps", .otherFile = "sun.jpg", .expectedFiles = {"new/sun.eps", "old/sun.jpg"}},
        {.newFile = "sun.jpg", .otherFile = "sun.eps", .expectedFiles = {"old/sun.eps", "new/sun.jpg"}},
    };

    for (const auto& [newFile, otherFile, expectedFiles] : cases) {
        SCOPED_TRACE(newFile);
        Import({"old/sun.eps", "old/sun.jpg"});
        Platform().alerts.clear();
        const QString path = GetTempPath("new/") + newFile;
        path.endsWith(".eps") ? WriteVectorFile("new/sun.eps") : PaintPhoto("new/sun.jpg", 3000, 1900);
        Replace(path);
        EXPECT_EQ(ListFiles(), expectedFiles);
        EXPECT_EQ(Platform().notes, QStringList(QString("File replaced with ") + newFile));
        EXPECT_EQ(Dbs::History().AsList().size(), 1u);
        ASSERT_EQ(Platform().alerts.size(), 1);
        EXPECT_TRUE(Platform().alerts[0].contains(otherFile)) << Platform().alerts[0].toStdString();
        EXPECT_EQ(asset->Status(), AssetStatus::Ready);
        QFile::remove(path);
    }
}

TEST_F(ReImportIllustrationTest, IfTheNewJpegFileIsTooSmallTheOldVectorFileStaysToo) {
    // The user has exported both files again. But the agency doesn't accept such a small picture. The asset leaves the
    // upload queue, because its old files must not be submitted.
    const QByteArray oldVectorFile = ReadBytes(asset->FilePath()), oldJpegFile = ReadBytes(asset->RasterPath());
    SampleUploads::WriteFile(GetTempPath("old/sun.eps"), "%!PS new version");
    PaintPhoto("old/sun.jpg", 2000, 1900);
    Replace(GetTempPath("old/sun.eps"));
    EXPECT_TRUE(ReadBytes(asset->FilePath()) == oldVectorFile && ReadBytes(asset->RasterPath()) == oldJpegFile)
        << "an upload would send a new file";
    EXPECT_EQ(Platform().notes, QStringList());
    EXPECT_EQ(Dbs::History().AsList().size(), 2u) << "the history doesn't have a line for each new file";
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].contains("sun.jpg: The image is too")) << Platform().alerts[0].toStdString();
    EXPECT_EQ(asset->Status(), AssetStatus::Ready);
}

TEST_F(ReImportIllustrationTest, IfBothFilesAreReplacedImmediatelyAfterEachOtherNoAlertAppears) {
    // An illustration has a vector file and a JPEG file. If only one of them was replaced, an alert would say that
    // the other one may not match, and the asset would leave the upload queue.
    WriteVectorFile("new/sun.eps");
    PaintPhoto("other/sun.jpg", 3000, 1900);
    // This replacement is still running when the next one is requested.
    Macros::ReImportAsset().Request(asset->ID(), GetTempPath("new/sun.eps"));
    Replace(GetTempPath("other/sun.jpg"));
    EXPECT_EQ(ListFiles(), QStringList({"new/sun.eps", "other/sun.jpg"}));
    EXPECT_EQ(Platform().alerts, QStringList());
    EXPECT_EQ(asset->Status(), AssetStatus::Queued) << "the asset has left the upload queue";
}

TEST_F(ReImportIllustrationTest, AfterTheUserHasAcceptedTheTwoFilesANewJpegFileNeedsANewVectorFile) {
    // An illustration has a vector file and a JPEG file. If only one of them is replaced, an alert says that the
    // other one may not match, and the asset leaves the upload queue.
    WriteVectorFile("new/sun.eps");
    Replace(GetTempPath("new/sun.eps"));
    // By queueing the asset again, the user confirms that the old JPEG file matches the new vector file.
    asset->MoveToUploadQueue(true);
    Platform().alerts.clear();

    // The user has just confirmed that the two files match. So another JPEG file is a newer version, and an alert has
    // to say that the vector file may be outdated. Without the confirmation, the JPEG file would only complete the
    // version of the vector file.
    PaintPhoto("other/sun.jpg", 3000, 1900);
    Replace(GetTempPath("other/sun.jpg"));
    EXPECT_EQ(Platform().alerts.size(), 1) << "no alert says that the vector file may not match the new JPEG file";
}

TEST_F(ReImportIllustrationTest, AnUnchangedJpegFileIsFoundInItsNewFolder) {
    // The user has moved the JPEG file to another folder, and has saved a new vector file there.
    Dbs::Admin().SetCopyFileOnImport(BatchType::Illustration, false);
    PaintPhoto("old/moon.jpg", 3000, 1900);
    WriteVectorFile("old/moon.eps");
    Import({"old/moon.eps", "old/moon.jpg"});
    WriteVectorFile("new/moon.eps");
    ASSERT_TRUE(QFile::rename(GetTempPath("old/moon.jpg"), GetTempPath("new/moon.jpg")));
    Replace(GetTempPath("new/moon.eps"));
    EXPECT_EQ(ListFiles(), QStringList({"new/moon.eps", "new/moon.jpg"}));
}

TEST_F(ReImportIllustrationTest, NoAlertNamesTheFilesOfADeletedAsset) {
    // Two illustrations get a new vector file. For each, an alert would say that its JPEG file is still the old one.
    // But the user deletes the first one before the alert appears.
    const auto sun = asset;
    PaintPhoto("old/moon.jpg", 2800, 1900);
    WriteVectorFile("old/moon.eps");
    Import({"old/moon.eps", "old/moon.jpg"});
    const auto moon = asset;
    Macros::ReImportAsset().Request(sun->ID(), WriteVectorFile("new/sun.eps"));
    Macros::ReImportAsset().Request(moon->ID(), WriteVectorFile("new/moon.eps"));
    ASSERT_TRUE(RunUntil([&] { return sun->FileOrigPath() == GetTempPath("new/sun.eps"); }));
    sun->Delete();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    const QString alerts = Platform().alerts.join("\n");
    EXPECT_TRUE(alerts.contains("/moon.jpg”")) << alerts.toStdString();
    EXPECT_FALSE(alerts.contains("/sun.jpg”")) << alerts.toStdString();
}

TEST_F(ReImportIllustrationTest, ANewJpegFileDoesNotBringAVectorFileToAnIllustrationWithoutOne) {
    PaintPhoto("new/moon.jpg", 2000, 1000);
    Import({"new/moon.jpg"});
    WriteVectorFile("new/moon.eps");
    Replace(GetTempPath("new/moon.jpg"));
    EXPECT_EQ(asset->FilePath(), "") << "the illustration got the vector file that is in the same folder";
    EXPECT_EQ(asset->Status(), AssetStatus::Queued);
}

TEST_F(ReImportIllustrationTest, AnIllustrationGetsItsFirstVectorFileOnlyWithALargeJpegFile) {
    // The agency accepts this JPEG file, but not together with a vector file. Then the JPEG file needs more pixels.
    PaintPhoto("new/moon.jpg", 2000, 1000);
    Import({"new/moon.jpg"});
    WriteVectorFile("new/moon.eps");
    const QString result = Replace(GetTempPath("new/moon.eps"));
    EXPECT_TRUE(result.contains("too small")) << result.toStdString();
    EXPECT_EQ(asset->FilePath(), "") << "the illustration got the vector file";
    Replace(WriteVectorFile("other/moon.eps"));
    EXPECT_EQ(asset->FilePath(), "")
        << "the illustration got the vector file, which isn't in the folder of the JPEG file";

    PaintPhoto("new/moon.jpg", 3000, 2000);
    Replace(GetTempPath("new/moon.eps"));
    EXPECT_EQ(ListFiles(), QStringList({"new/moon.eps", "new/moon.jpg"}));
}

} // namespace

} // namespace Velmora
