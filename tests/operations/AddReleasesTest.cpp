/*
 * Runs real imports through Macros::AddReleases().ImportAsync and checks what they leave behind.
 * Each test makes its own files in the temporary folder, waits for the import to end, and then
 * reads the releases from Dbs::Releases() and the outcome of each document from Dbs::History().
 * One test also compares the notes and alerts that the simulated platform has collected. The
 * fixture loads the databases and starts the macros before a test and closes the macros after it.
 */
#include "operations/Macro_AddReleases.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "support/TestWorld.h"

#include <QImage>

namespace Velmora {

namespace {

class AddReleasesTest : public TestWorld {
protected:
    AddReleasesTest() {
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        Macros::Init();
    }

    // This runs before the destructor of TestWorld, so the macros are closed while the base class
    // still exists.
    ~AddReleasesTest() override { Macros::Close(); }

    // Returns the path even if saving failed, which is then reported as a failed expectation. The
    // default size has 20,000 pixels (0.02 MP), twice the minimum for an import. Two calls that
    // differ only in the name give the same picture.
    QString PaintDocument(const QString& name, int width = 200, int height = 100, const char* format = "JPEG") {
        QImage page(width, height, QImage::Format_RGB32);
        // A new QImage has uninitialised pixels. Without this, pages of the same size could
        // differ.
        page.fill(Qt::white);
        EXPECT_TRUE(page.save(GetTempPath(name), format));
        return GetTempPath(name);
    }
};

TEST_F(AddReleasesTest, AnAddedDocumentBecomesAReleaseOfTheChosenType) {
    WaitFor(Macros::AddReleases().ImportAsync({PaintDocument("anna.jpg")}, ReleaseType::Property));
    ASSERT_EQ(Dbs::Releases().Count(), 1);
    const auto anna = Dbs::Releases().GetForName("anna.jpg");
    ASSERT_TRUE(anna);
    EXPECT_EQ(anna->Type(), ReleaseType::Property);
    EXPECT_TRUE(anna->ThumbsExist());
    EXPECT_EQ(anna->Data().FileHash.size(), 16) << "the release doesn't have the MD5 digest of its document";
    EXPECT_EQ(anna->Data().ScaledFileHash.size(), 16) << "the release doesn't have the MD5 digest of its picture";
}

TEST_F(AddReleasesTest, IfSomeDocumentsFailTheOthersAreAddedAndTheHistoryHasTheReasons) {
    // The second picture has 99 * 100 = 9,900 pixels, just below the limit of 10,000 (0.01 MP).
    // The third file is never created.
    const QStringList paths = {PaintDocument("anna.jpg"), PaintDocument("tiny.jpg", 99, 100),
                               GetTempPath("missing.jpg"), PaintDocument("otto.jpg")};
    WaitFor(Macros::AddReleases().ImportAsync(paths, ReleaseType::Model));
    EXPECT_EQ(Dbs::Releases().Count(), 2);
    EXPECT_EQ(Platform().notes, QStringList("2 releases added"));
    EXPECT_EQ(Platform().alerts.size(), 1) << "no alert says that two documents failed";

    const auto& history = Dbs::History().AsList();
    // The entries have the order of the paths. The last one isn't compared with "OK", because
    // otto.jpg is the same page as anna.jpg, which lengthens its result.
    ASSERT_EQ(history.size(), 4u);
    EXPECT_EQ(history[0]->Result, "OK");
    EXPECT_EQ(history[1]->Result, "Error: The image is too small. It needs at least 0.01 MP.");
    EXPECT_EQ(history[2]->Result, "Error: No such file or directory");
}

TEST_F(AddReleasesTest, TheHistoryWarnsIfTwoDocumentsAreEqual) {
    // Both documents are the same white page.
    const QStringList paths = {PaintDocument("anna.jpg"), PaintDocument("otto.jpg")};
    WaitFor(Macros::AddReleases().ImportAsync(paths, ReleaseType::Model));
    EXPECT_EQ(Dbs::Releases().Count(), 2);
    const QString result = Dbs::History().AsList().back()->Result;
    EXPECT_TRUE(result.startsWith("OK Possible duplicate of anna.jpg")) << result.toStdString();
}

TEST_F(AddReleasesTest, APdfIsStoredTogetherWithAPictureOfItsFirstPage) {
    QFile pdf(GetTempPath("form.pdf"));
    ASSERT_TRUE(pdf.open(QFile::WriteOnly));
    // A green page of 200 by 100 points.
    pdf.write("%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
              "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R>>endobj\n"
              "4 0 obj<</Length 26>>stream\n0 1 0 rg 0 0 200 100 re f \nendstream endobj\n"
              "trailer<</Root 1 0 R/Size 5>>\n%%EOF\n");
    // Closing writes the buffered bytes to the disk, so that the import finds the whole file.
    pdf.close();
    WaitFor(Macros::AddReleases().ImportAsync({pdf.fileName()}, ReleaseType::Property));
    // The name of a PDF release lacks the extension, while that of a JPEG keeps it.
    const auto release = Dbs::Releases().GetForName("form");
    ASSERT_TRUE(release);
    EXPECT_EQ(release->MimeType(), "application/pdf");
    EXPECT_EQ(QFileInfo(release->GetPathOfFileToUpload()).size(), pdf.size())
        << "the PDF file itself wouldn't be uploaded";
    const QImage page(release->GetImagePath(ImgSize::Release));
    // The picture has 8 pixels per point of the page: 200 * 8 = 1600 and 100 * 8 = 800.
    EXPECT_EQ(page.size(), QSize(1600, 800));
    const QColor color = page.pixelColor(page.rect().center());
    EXPECT_TRUE(color.green() > 240 && color.red() < 20) << "the picture isn't green: " << color.name().toStdString();
}

TEST_F(AddReleasesTest, ADamagedPdfIsNotAdded) {
    QFile damaged(GetTempPath("damaged.pdf"));
    ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write("no document") > 0);
    damaged.close();
    WaitFor(Macros::AddReleases().ImportAsync({damaged.fileName()}, ReleaseType::Property));
    EXPECT_EQ(Dbs::Releases().Count(), 0);
    EXPECT_EQ(Dbs::History().AsList().back()->Result, "Error: Invalid file");
}

TEST_F(AddReleasesTest, AScannedTiffFileIsUploadedAsASmallerPicture) {
    constexpr int MaxHeight = 1600;
    WaitFor(Macros::AddReleases().ImportAsync({PaintDocument("scan.tif", 2480, 3508, "TIFF")}, ReleaseType::Model));
    const auto scan = Dbs::Releases().GetForName("scan");
    ASSERT_TRUE(scan) << "the TIFF file wasn't added";
    // An unreadable file would give a null image with a height of 0, so this also shows that Qt
    // can read the uploaded picture.
    EXPECT_EQ(QImage(scan->GetPathOfFileToUpload()).height(), MaxHeight);
}

TEST_F(AddReleasesTest, DocumentsThatAreAddedDuringAnImportAreAddedToo) {
    // This import isn't awaited yet, so that the next one is requested before it is known to have
    // ended.
    auto firstImport = Macros::AddReleases().ImportAsync({PaintDocument("anna.jpg")}, ReleaseType::Model);
    WaitFor(Macros::AddReleases().ImportAsync({PaintDocument("house.jpg")}, ReleaseType::Property));
    // Both imports must have ended before the lookups below, whichever ends first.
    WaitFor(std::move(firstImport));
    const auto anna = Dbs::Releases().GetForName("anna.jpg"), house = Dbs::Releases().GetForName("house.jpg");
    ASSERT_TRUE(anna && house);
    EXPECT_EQ(anna->Type(), ReleaseType::Model);
    EXPECT_EQ(house->Type(), ReleaseType::Property) << "the document has the type of the other import";
}

} // namespace

} // namespace Velmora
