#include "catalogue/Assets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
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

    static QByteArray ReadBytes(const QString& path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    std::shared_ptr<Asset> asset;

private:
    std::shared_ptr<Batch> batch_ = std::make_shared<Batch>();
};

TEST_F(ReImportTest, ANewFileReplacesTheOldOneAndTheMetadataStays) {
    asset->SetTitle("The sea");
    asset->SetKRTID("7");
    asset->SetStockDirty(false);
    const QString path = PaintPhoto("sea 2.jpg", 3000, 2000);
    Macros::ReImportAsset().Request(asset->ID(), path);
    // The user edits the asset during the replacement.
    asset->SetDescription("Wide");
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(Dbs::History().AsList().back()->Result, "File replaced");
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(asset->Title(), "The sea");
    EXPECT_EQ(asset->Description(), "Wide");
    EXPECT_EQ(asset->FileOrigPath(), path);
    EXPECT_EQ(asset->FileSize(), QFileInfo(path).size());
    EXPECT_EQ(asset->ImageWidth(), 3000);
    EXPECT_TRUE(asset->StockDirty());
    EXPECT_TRUE(asset->ReImported());
    EXPECT_EQ(QImage(asset->LargeThumbFilePath()).size(), QSize(800, 533));
    EXPECT_EQ(ReadBytes(asset->FilePath()), ReadBytes(path));
    EXPECT_NE(asset->FilePath(), path) << "the asset has no copy of the new file";
}

TEST_F(ReImportTest, WithoutCopiesTheNewOriginalIsUploadedInsteadOfTheOldCopy) {
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const QString path = PaintPhoto("sea 2.jpg", 3000, 2000);
    EXPECT_EQ(Replace(path), "File replaced");
    EXPECT_EQ(asset->FilePath(), path);
}

TEST_F(ReImportTest, AFileFromTheDataFolderIsAlwaysCopied) {
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const QByteArray photo = ReadBytes(asset->FilePath());
    EXPECT_EQ(Replace(asset->FilePath()), "File replaced");
    EXPECT_EQ(ReadBytes(asset->FilePath()), photo);

    WaitFor(Macros::AddAssets().ImportAsync(asset->Batch(), {asset->FilePath()}));
    const auto second = Dbs::Assets().AsList().back();
    ASSERT_NE(second, asset);
    asset->Delete();
    WaitForPoolWork();
    EXPECT_EQ(ReadBytes(second->FilePath()), photo);
}

TEST_F(ReImportTest, AFileFromTheDataFolderIsAlsoCopiedIfTheFolderIsALink) {
    ASSERT_TRUE(QDir().rename(Env::DataPathAccount(), GetTempPath("elsewhere")));
    ASSERT_TRUE(QFile::link(GetTempPath("elsewhere"), Env::DataPathAccount()));
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const QByteArray photo = ReadBytes(asset->FilePath());
    EXPECT_EQ(Replace(asset->FilePath()), "File replaced");
    EXPECT_TRUE(ReadBytes(asset->FilePath()) == photo);
}

TEST_F(ReImportTest, ARefusedFileChangesNothing) {
    const auto before = asset->SharedData();
    const QByteArray copy = ReadBytes(asset->FilePath());
    const QByteArray preview = ReadBytes(asset->LargeThumbFilePath());
    EXPECT_EQ(Replace(PaintPhoto("small.jpg", 1000, 1000)),
              "The file could not be replaced: The image is too small. It needs at least 3 MP.");
    EXPECT_EQ(Replace(GetTempPath("clip.mov")), "Only a JPEG file can replace this photo.");
    // Without an alert, the user would believe that the new files will be uploaded.
    EXPECT_EQ(Platform().alerts.size(), 2);
    EXPECT_TRUE(
        Platform().alerts.first().contains("• small.jpg: The file could not be replaced: The image is too small."));
    EXPECT_EQ(asset->SharedData(), before);
    EXPECT_EQ(ReadBytes(asset->FilePath()), copy);
    EXPECT_EQ(ReadBytes(asset->LargeThumbFilePath()), preview);
    asset->SetCoreStatus(AssetStatus::Submitted);
    EXPECT_EQ(Replace(PaintPhoto("good.jpg")), "The file of this asset cannot be replaced in its current status.");
}

TEST_F(ReImportTest, APhotoThatBecomesAnIllustrationMeanwhileGetsTheNewFileAsItsPicture) {
    const QString path = PaintPhoto("sea 2.jpg", 3000, 2000);
    for (const QString& next : {PaintPhoto("sea 1.jpg"), path})
        Macros::ReImportAsset().Request(asset->ID(), next);
    asset->Batch()->Change([](BatchFields& f) { f.Type = BatchType::Illustration; });
    WaitFor(Macros::MoveAssets().MoveAsync({asset}, asset->Batch()));
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(asset->RasterOrigPath(), path);
    EXPECT_EQ(asset->FileOrigPath(), "");
    EXPECT_EQ(asset->ImageWidth(), 3000);
}

TEST_F(ReImportTest, ACancelledReplacementKeepsTheOldFileAndIsReported) {
    const auto before = asset->SharedData();
    const QByteArray copy = ReadBytes(asset->FilePath());
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("good.jpg"));
    Macros::ReImportAsset().Cancel();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(asset->SharedData(), before);
    EXPECT_EQ(ReadBytes(asset->FilePath()), copy);
    Macros::ReImportAsset().ShowFailures();
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].contains("good.jpg"));
}

TEST_F(ReImportTest, AnAssetThatIsDeletedDuringItsReplacementStaysDeleted) {
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("good.jpg"));
    asset->Delete();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

TEST_F(ReImportTest, AnAssetThatIsMovedAndDeletedDuringItsReplacementStaysDeleted) {
    const QString folder = QFileInfo(asset->LargeThumbFilePath()).path();
    const auto countPreviews = [&] { return QDir(folder).entryList(QDir::Files).size(); };
    Macros::ReImportAsset().Request(asset->ID(), PaintPhoto("good.jpg"));
    asset->Change([](AssetFields& f) { f.Type = AssetType::Illustration; });
    // The program deletes the new file's previews, because they are those of a photo, and makes them again for an
    // illustration. The pool does both while this thread sleeps, so the test can't miss either state.
    const auto waitWhile = [](const auto& condition) {
        QDeadlineTimer end(std::chrono::minutes(2));
        while (condition() && !end.hasExpired()) {
            QCoreApplication::processEvents();
            QThread::msleep(50);
        }
        EXPECT_FALSE(end.hasExpired());
    };
    waitWhile([&] { return countPreviews() <= 1; });
    waitWhile([&] { return countPreviews() > 1; });
    asset->Delete();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

/// Replaces files of an illustration that has a vector file and a picture.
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
    }

    /// Writes a vector file whose content depends on its name, so that all files differ.
    QString WriteVectorFile(const QString& name) {
        SampleUploads::WriteFile(GetTempPath(name), "%!PS " + name.toUtf8());
        return GetTempPath(name);
    }

    /// Returns the paths of the asset's two files. Marks a path with "not" if an upload would send another file.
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

TEST_F(ReImportIllustrationTest, TheOtherFileIsReplacedTooOrAnAlertNamesIt) {
    struct Case {
        const char* newFiles;
        /// True if the folder of the new file contains a vector file.
        bool hasVectorFile;
        /// The width of the picture in that folder, or 0 if there is none.
        int width;
        QString chosenFile;
        QStringList expectedFiles;
        qsizetype historyLines;
        /// A note names the files that were replaced, and an alert names a file that was not.
        QString note, alert;
    };

    const Case cases[] = {
        {.newFiles = "both, the vector file is chosen",
         .hasVectorFile = true,
         .width = 3000,
         .chosenFile = "sun.eps",
         .expectedFiles = {"new/sun.eps", "new/sun.jpg"},
         .historyLines = 2,
         .note = "Files replaced with sun.eps, sun.jpg",
         .alert = {}},
        {.newFiles = "both, the picture is chosen",
         .hasVectorFile = true,
         .width = 3000,
         .chosenFile = "sun.jpg",
         .expectedFiles = {"new/sun.eps", "new/sun.jpg"},
         .historyLines = 2,
         .note = "Files replaced with sun.eps, sun.jpg",
         .alert = {}},
        {.newFiles = "a new vector file and the old picture",
         .hasVectorFile = true,
         .width = 2800,
         .chosenFile = "sun.eps",
         .expectedFiles = {"new/sun.eps", "old/sun.jpg"},
         .historyLines = 1,
         .note = "File replaced with sun.eps",
         .alert = {}},
        {.newFiles = "only a vector file",
         .hasVectorFile = true,
         .width = 0,
         .chosenFile = "sun.eps",
         .expectedFiles = {"new/sun.eps", "old/sun.jpg"},
         .historyLines = 1,
         .note = "File replaced with sun.eps",
         .alert = "sun.jpg"},
        {.newFiles = "only a picture",
         .hasVectorFile = false,
         .width = 3000,
         .chosenFile = "sun.jpg",
         .expectedFiles = {"old/sun.eps", "new/sun.jpg"},
         .historyLines = 1,
         .note = "File replaced with sun.jpg",
         .alert = "sun.eps"},
        {.newFiles = "both, but the picture is too small",
         .hasVectorFile = true,
         .width = 2000,
         .chosenFile = "sun.eps",
         .expectedFiles = {"old/sun.eps", "old/sun.jpg"},
         .historyLines = 2,
         .note = {},
         .alert = "sun.jpg: The image is too"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.newFiles);
        QFile::remove(GetTempPath("new/sun.eps"));
        QFile::remove(GetTempPath("new/sun.jpg"));
        if (c.hasVectorFile)
            WriteVectorFile("new/sun.eps");
        if (c.width > 0)
            PaintPhoto("new/sun.jpg", c.width, 1900);
        Import({"old/sun.eps", "old/sun.jpg"});
        Platform().notes.clear();
        Replace(GetTempPath("new/" + c.chosenFile));
        EXPECT_EQ(ListFiles(), c.expectedFiles);
        EXPECT_EQ(Platform().notes.join("|"), c.note);
        EXPECT_EQ(qsizetype(Dbs::History().AsList().size()), c.historyLines);
        EXPECT_EQ(Platform().alerts.size(), c.alert.isEmpty() ? 0 : 1);
        EXPECT_TRUE(Platform().alerts.join("").contains(c.alert)) << Platform().alerts.join("").toStdString();
        EXPECT_EQ(asset->Status(), c.alert.isEmpty() ? AssetStatus::Queued : AssetStatus::Ready);
        Platform().alerts.clear();
    }
}

TEST_F(ReImportIllustrationTest, TheTwoFilesCanBeReplacedOneAfterTheOther) {
    WriteVectorFile("new/sun.eps");
    PaintPhoto("other/sun.jpg", 3000, 1900);
    Replace(GetTempPath("new/sun.eps"));
    EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), 1);
    // The old vector file lies beside the new picture, but it must not replace the new vector file.
    QFile::copy(GetTempPath("old/sun.eps"), GetTempPath("other/sun.eps"));
    Replace(GetTempPath("other/sun.jpg"));
    EXPECT_EQ(ListFiles(), QStringList({"new/sun.eps", "other/sun.jpg"}));
    EXPECT_EQ(Platform().alerts, QStringList());

    // No alert appears if the other file is the next one in the queue.
    asset->MoveToUploadQueue(true);
    WriteVectorFile("new/moon.eps");
    PaintPhoto("other/moon.jpg", 3100, 1900);
    Macros::ReImportAsset().Request(asset->ID(), GetTempPath("new/moon.eps"));
    Replace(GetTempPath("other/moon.jpg"));
    EXPECT_EQ(ListFiles(), QStringList({"new/moon.eps", "other/moon.jpg"}));
    EXPECT_EQ(Platform().alerts, QStringList());
    EXPECT_EQ(asset->Status(), AssetStatus::Queued);

    // After one file was replaced, the user queues the asset, and so accepts the two files as they are. The next new
    // picture then doesn't complete that replacement, so an alert appears again.
    Replace(GetTempPath("new/sun.eps"));
    asset->MoveToUploadQueue(true);
    Platform().alerts.clear();
    Replace(GetTempPath("other/moon.jpg"));
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(ReImportIllustrationTest, AnUnchangedPictureIsFoundInItsNewFolder) {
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
    WriteVectorFile("new/sun.eps");
    const auto replaced = asset;
    Import({"old/sun.eps", "old/sun.jpg"});
    Macros::ReImportAsset().Request(replaced->ID(), GetTempPath("new/sun.eps"));
    Macros::ReImportAsset().Request(asset->ID(), GetTempPath("new/sun.eps"));
    ASSERT_TRUE(RunUntil([&] { return replaced->FileOrigPath() == GetTempPath("new/sun.eps"); }));
    replaced->Delete();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(Platform().alerts.join("").count("“sun.jpg”"), 1);
}

TEST_F(ReImportIllustrationTest, AnIllustrationWithoutVectorFileGetsOneOnlyIfTheUserChoosesIt) {
    PaintPhoto("new/moon.jpg", 2000, 1000);
    Import({"new/moon.jpg"});
    WriteVectorFile("new/moon.eps");
    Replace(GetTempPath("new/moon.jpg"));
    EXPECT_EQ(asset->FilePath(), "");
    EXPECT_EQ(asset->Status(), AssetStatus::Queued);
    // If there is a vector file, the agency wants a larger picture.
    EXPECT_TRUE(Replace(GetTempPath("new/moon.eps")).contains("too small"));
    EXPECT_EQ(asset->FilePath(), "");
    PaintPhoto("new/moon.jpg", 3000, 2000);
    Replace(GetTempPath("new/moon.eps"));
    EXPECT_EQ(ListFiles(), QStringList({"new/moon.eps", "new/moon.jpg"}));
}

} // namespace

} // namespace Velmora
