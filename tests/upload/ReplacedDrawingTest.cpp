#include "operations/Macro_AddAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QBuffer>
#include <QDir>
#include <QImage>

namespace Velmora {
namespace {

/// Tests which files the agency gets after the command Replace File. An illustration has two files, a drawing and a
/// JPEG file, but the user chooses only one of them.
class ReplacedDrawingTest : public UploadTest {
protected:
    /// Exports files such as "d/elk.eps 2", which is the second version of d/elk.eps. "d/elk.eps 2 yesterday" has an
    /// older time. "d/elk.jpg 2 rated" has the same picture as "d/elk.jpg 2", but other metadata.
    void Export(const QStringList& files) {
        for (const QString& file : files) {
            const QString path = GetTempPath(file.section(' ', 0, 0));
            EXPECT_TRUE(QDir().mkpath(QFileInfo(path).path()));
            QByteArray content = MakeFile(path.endsWith(".eps"), file.section(' ', 1, 1).toInt());
            if (file.endsWith("rated"))
                content.insert(JpegStartSize, Rating);
            WriteFile(path, content);
            QFile written(path);
            if (file.endsWith("yesterday"))
                EXPECT_TRUE(
                    written.open(QFile::ReadWrite)
                    && written.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
        }
    }

    static QByteArray MakeFile(bool isDrawing, int version) {
        if (isDrawing)
            return "%!PS version " + QByteArray::number(version);
        QImage picture(2800 + 100 * version, 1900, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        QBuffer file;
        picture.save(&file, "JPEG");
        return file.data();
    }

    /// Adds the first versions of d/elk.eps and d/elk.jpg.
    std::shared_ptr<Asset> AddElk(const QString& batchName) {
        Export({"d/elk.eps 1", "d/elk.jpg 1"});
        const auto batch = AddBatch(batchName, BatchType::Illustration);
        WaitFor(Macros::AddAssets().ImportAsync(batch, {GetTempPath("d/elk.eps"), GetTempPath("d/elk.jpg")}));
        const auto asset = Dbs::Assets()[*batch->AssetIDs().begin()];
        FillInMetadata(asset, "Elk");
        return asset;
    }

    /// Returns the version of the drawing or of the JPEG file that the portal has.
    int GetVersionOnPortal(const Asset& asset, bool isDrawing) {
        const QByteArray content = GetFileOnPortal(asset, !isDrawing).replace(Rating, "");
        for (int version = 1; version < 10; ++version)
            if (content == MakeFile(isDrawing, version))
                return version;
        return 0;
    }

    /// Uploads the asset, and lets the reviewers send it back. After the upload, the program has no copies of the files
    /// any more.
    void UploadAndReview(const std::shared_ptr<Asset>& asset) {
        Upload({asset});
        GetPortal()->Review(asset->KRTID(), Verdict::Revise);
        Sync();
        ASSERT_EQ(asset->Status(), AssetStatus::Revise) << GetHistoryText();
    }

    static void Replace(const Asset& asset, const QString& path) {
        Macros::ReImportAsset().Request(asset.ID(), path);
        EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    }

private:
    /// A comment in a JPEG file. It follows the two bytes with which each JPEG file starts.
    static constexpr QByteArrayView Rating{"\xFF\xFE\0\7*****", 9};
    static constexpr qsizetype JpegStartSize = 2;
};

TEST_F(ReplacedDrawingTest, TheAgencyNeverGetsAnOldFileBecauseItIsBesideTheChosenOne) {
    struct Replacement {
        QStringList exported;
        QString chosen;
        /// The file that an alert names, because it may not match the chosen one. Empty if no alert appears.
        QString keptFile = {};
    };

    const struct {
        const char* name;
        std::vector<Replacement> replacements;
        int drawing;
        int jpegFile;
    } cases[] = {
        {.name = "both files are exported again",
         .replacements = {{.exported = {"d/elk.eps 2", "d/elk.jpg 2"}, .chosen = "d/elk.eps"}},
         .drawing = 2,
         .jpegFile = 2},
        {.name = "only the JPEG file is exported again",
         .replacements = {{.exported = {"d/elk.jpg 2"}, .chosen = "d/elk.jpg"}},
         .drawing = 1,
         .jpegFile = 2},
        {.name = "both files are exported to a new folder, and then only the JPEG file to the old one",
         .replacements = {{.exported = {"e/elk.eps 2", "e/elk.jpg 2"}, .chosen = "e/elk.eps", .keptFile = "d/elk.jpg"},
                          {.exported = {}, .chosen = "e/elk.jpg"},
                          {.exported = {"d/elk.jpg 3"}, .chosen = "d/elk.jpg", .keptFile = "e/elk.eps"}},
         .drawing = 2,
         .jpegFile = 3},
        {.name = "both files are exported to a new folder, and then only the drawing to the old one",
         .replacements = {{.exported = {"e/elk.eps 2", "e/elk.jpg 2"}, .chosen = "e/elk.jpg", .keptFile = "d/elk.eps"},
                          {.exported = {}, .chosen = "e/elk.eps"},
                          {.exported = {"d/elk.eps 3"}, .chosen = "d/elk.eps", .keptFile = "e/elk.jpg"}},
         .drawing = 3,
         .jpegFile = 2},
        {.name = "both files are exported under a new name",
         .replacements = {{.exported = {"d/moose.eps 2", "d/moose.jpg 2"},
                           .chosen = "d/moose.eps",
                           .keptFile = "d/elk.jpg"},
                          {.exported = {}, .chosen = "d/moose.jpg"}},
         .drawing = 2,
         .jpegFile = 2},
        {.name = "the old drawing is beside the new JPEG file, but the user has just replaced the drawing",
         .replacements = {{.exported = {"e/elk.eps 2"}, .chosen = "e/elk.eps", .keptFile = "d/elk.jpg"},
                          {.exported = {"d/elk.jpg 2"}, .chosen = "d/elk.jpg"}},
         .drawing = 2,
         .jpegFile = 2},
        {.name = "a copy of the JPEG file is beside the new drawing, and then both are exported there",
         .replacements = {{.exported = {"e/elk.eps 2", "e/elk.jpg 1"}, .chosen = "e/elk.eps"},
                          {.exported = {"e/elk.eps 3", "e/elk.jpg 3"}, .chosen = "e/elk.jpg"}},
         .drawing = 3,
         .jpegFile = 3},
        {.name = "the folder also has an old JPEG file with another extension",
         .replacements = {{.exported = {"d/elk.jpeg 4 yesterday", "d/elk.eps 2"}, .chosen = "d/elk.eps"}},
         .drawing = 2,
         .jpegFile = 1},
        {.name = "the JPEG file is exported with another extension",
         .replacements = {{.exported = {"d/elk.eps 2", "d/elk.jpeg 2"}, .chosen = "d/elk.eps", .keptFile = "d/elk.jpg"},
                          {.exported = {}, .chosen = "d/elk.jpeg"}},
         .drawing = 2,
         .jpegFile = 2},
        {.name = "the drawing is exported again, and then the JPEG file under another name",
         .replacements = {{.exported = {"d/elk.eps 2"}, .chosen = "d/elk.eps"},
                          {.exported = {"d/elk_final.jpg 2"}, .chosen = "d/elk_final.jpg"}},
         .drawing = 2,
         .jpegFile = 2},
        {.name = "the files have different names, and only the drawing is corrected",
         .replacements = {{.exported = {"d/elk.eps 2"}, .chosen = "d/elk.eps"},
                          {.exported = {"d/elk_final.jpg 2"}, .chosen = "d/elk_final.jpg"},
                          {.exported = {"d/elk.eps 3"}, .chosen = "d/elk.eps"}},
         .drawing = 3,
         .jpegFile = 2},
        {.name = "the files have different names, and both are exported again",
         .replacements = {{.exported = {"d/elk.eps 2"}, .chosen = "d/elk.eps"},
                          {.exported = {"d/elk_final.jpg 2"}, .chosen = "d/elk_final.jpg"},
                          {.exported = {"d/elk.eps 3", "d/elk_final.jpg 3"}, .chosen = "d/elk.eps"}},
         .drawing = 3,
         .jpegFile = 3},
        {.name = "the drawing is replaced and then exported again, together with a JPEG file under another name",
         .replacements = {{.exported = {"d/elk.eps 2"}, .chosen = "d/elk.eps"},
                          {.exported = {"d/elk.eps 3", "d/elk_final.jpg 3"}, .chosen = "d/elk_final.jpg"}},
         .drawing = 3,
         .jpegFile = 3},
        {.name = "the drawing is replaced and then exported again, together with a JPEG file in another folder",
         .replacements = {{.exported = {"d/elk.eps 2"}, .chosen = "d/elk.eps"},
                          {.exported = {"d/elk.eps 3", "e/elk.jpg 3"}, .chosen = "e/elk.jpg"}},
         .drawing = 3,
         .jpegFile = 3},
        {.name = "both files are exported again, and later only the JPEG file to a new folder",
         .replacements = {{.exported = {"d/elk.eps 2", "d/elk.jpg 2"}, .chosen = "d/elk.eps"},
                          {.exported = {"e/elk.jpg 3"}, .chosen = "e/elk.jpg", .keptFile = "d/elk.eps"}},
         .drawing = 2,
         .jpegFile = 3},
        {.name = "the JPEG file is rated, and the drawing is exported to a new folder",
         .replacements = {{.exported = {"d/elk.jpg 1 rated", "e/elk.eps 2"},
                           .chosen = "e/elk.eps",
                           .keptFile = "d/elk.jpg"},
                          {.exported = {}, .chosen = "d/elk.jpg"}},
         .drawing = 2,
         .jpegFile = 1},
        {.name = "the JPEG file is rated, the drawing is exported again, and then the JPEG file under another name",
         .replacements = {{.exported = {"d/elk.jpg 1 rated", "d/elk.eps 2"}, .chosen = "d/elk.eps"},
                          {.exported = {"d/elk_final.jpg 2"}, .chosen = "d/elk_final.jpg"}},
         .drawing = 2,
         .jpegFile = 2},
        {.name = "the JPEG file is exported to a new folder, the old one is rated, and the drawing is exported again",
         .replacements = {{.exported = {"e/elk.jpg 2"}, .chosen = "e/elk.jpg", .keptFile = "d/elk.eps"},
                          {.exported = {"d/elk.jpg 1 rated", "d/elk.eps 2"}, .chosen = "d/elk.eps"}},
         .drawing = 2,
         .jpegFile = 2},
    };

    for (const auto& c : cases)
        for (const bool isReviewed : {false, true}) {
            SCOPED_TRACE(std::string(c.name) + (isReviewed ? ", after a review" : ""));
            for (const char* folder : {"d", "e"})
                QDir(GetTempPath(folder)).removeRecursively();
            const auto elk = AddElk(c.name + QString::number(isReviewed));
            if (isReviewed)
                UploadAndReview(elk);
            for (const auto& [exported, chosen, keptFile] : c.replacements) {
                SCOPED_TRACE("chosen: " + chosen.toStdString());
                Export(exported);
                Platform().alerts.clear();
                Replace(*elk, GetTempPath(chosen));
                EXPECT_EQ(Platform().alerts, keptFile.isEmpty() ? QStringList()
                                                                : QStringList(Env::rsc(Phrase::PartnerFileNotReplaced,
                                                                                       GetTempPath(keptFile))));
                if (!keptFile.isEmpty())
                    EXPECT_EQ(Platform().notes.last(), "File replaced with " + QFileInfo(chosen).fileName());
            }
            Upload({elk});
            EXPECT_EQ(GetVersionOnPortal(*elk, true), c.drawing) << "the agency has another version of the drawing";
            EXPECT_EQ(GetVersionOnPortal(*elk, false), c.jpegFile) << "the agency has another version of the JPEG file";
        }
}

TEST_F(ReplacedDrawingTest, TheDrawingIsReplacedEvenIfTheDriveWithItsJpegFileDoesNotRespond) {
    const auto elk = AddElk("Elks");
    Export({"e/elk.eps 2"});
    const HungDrive drive(GetTempPath("d"));
    Macros::ReImportAsset().Request(elk->ID(), GetTempPath("e/elk.eps"));
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    EXPECT_TRUE(RunUntil([&] {
        clock_.RunTimeouts();
        return !Macros::ReImportAsset().Running();
    })) << "the replacement still waits for the drive";
    EXPECT_EQ(elk->FileOrigPath(), GetTempPath("e/elk.eps")) << GetHistoryText();
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::PartnerFileNotReplaced, GetTempPath("d/elk.jpg"))));
}

TEST_F(ReplacedDrawingTest, TheDrawingIsReplacedEvenIfItsOldJpegFileCannotBeRead) {
    for (const char* drawing : {"d/elk.eps", "e/elk.eps"}) {
        SCOPED_TRACE(drawing);
        const auto elk = AddElk(drawing);
        Export({drawing + QString(" 2")});
        // This file exists, but each attempt to read it fails, as on a damaged disk.
        const QString jpegFile = GetTempPath("d/elk.jpg");
        ASSERT_TRUE(QFile::remove(jpegFile) && QFile::link("/proc/self/mem", jpegFile));
        Replace(*elk, GetTempPath(drawing));
        EXPECT_EQ(std::exchange(Platform().alerts, {}),
                  QStringList(Env::rsc(Phrase::PartnerFileNotReplaced, jpegFile)));
        Upload({elk});
        EXPECT_EQ(GetVersionOnPortal(*elk, true), 2) << GetHistoryText();
        ASSERT_TRUE(QFile::remove(jpegFile));
    }
}

TEST_F(ReplacedDrawingTest, ANewVectorFileBringsItsNewJpegFileOnlyIfBothAreInTheirOldPlaces) {
    for (const auto& [drawing, isReviewed] :
         {std::pair("d/elk.eps", false), {"d/elk.eps", true}, {"e/elk.eps", false}, {"e/elk.eps", true}}) {
        SCOPED_TRACE(std::string(drawing) + (isReviewed ? ", after a review" : ", before the upload"));
        const auto elk = AddElk(drawing + QString::number(isReviewed));
        if (isReviewed)
            UploadAndReview(elk);
        Export({"d/elk.jpg 2"});
        // This is stored if the Upload page names the new JPEG file, and the user uploads the old one nevertheless.
        const auto changes = FindChangedFiles({elk});
        ASSERT_EQ(changes.size(), 1);
        elk->SetAddedFileAndNotify({elk->GetAddedFile(true), changes[0].File.PictureDigest}, true);
        Export({drawing + QString(" 2")});
        const QByteArray oldJpegFile = elk->RasterHash();
        Platform().alerts.clear();
        Replace(*elk, GetTempPath(drawing));
        if (drawing == QStringLiteral("e/elk.eps")) {
            EXPECT_EQ(Platform().alerts,
                      QStringList(Env::rsc(Phrase::PartnerFileNotReplaced, GetTempPath("d/elk.jpg"))));
            EXPECT_EQ(elk->RasterHash(), oldJpegFile) << "the alert says that the JPEG file was not replaced";
            continue;
        }
        EXPECT_EQ(Platform().alerts, QStringList());
        Upload({elk});
        EXPECT_EQ(GetVersionOnPortal(*elk, true), 2);
        EXPECT_EQ(GetVersionOnPortal(*elk, false), 2);
    }
}

} // namespace
} // namespace Velmora
