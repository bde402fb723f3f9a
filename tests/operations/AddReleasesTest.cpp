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

    ~AddReleasesTest() override { Macros::Close(); }

    QString PaintDocument(const QString& name, int width = 200, int height = 100, const char* format = "JPEG") {
        QImage page(width, height, QImage::Format_RGB32);
        page.fill(Qt::white);
        EXPECT_TRUE(page.save(GetTempPath(name), format));
        return GetTempPath(name);
    }
};

TEST_F(AddReleasesTest, ValidDocumentsAreAddedAndTheHistorySaysWhyOthersFailed) {
    const QStringList paths = {PaintDocument("anna.jpg"), PaintDocument("tiny.jpg", 99, 100), GetTempPath("gone.jpg"),
                               PaintDocument("otto.jpg")};
    WaitFor(Macros::AddReleases().ImportAsync(paths, ReleaseType::Property));
    ASSERT_EQ(Dbs::Releases().Count(), 2);
    const auto anna = Dbs::Releases().GetForName("anna.jpg");
    ASSERT_TRUE(anna);
    EXPECT_EQ(anna->Type(), ReleaseType::Property);
    EXPECT_EQ(anna->Data().FileHash.size(), 16);
    EXPECT_EQ(anna->Data().ScaledFileHash.size(), 16);
    EXPECT_TRUE(anna->ThumbsExist());

    const auto& history = Dbs::History().AsList();
    ASSERT_EQ(history.size(), 4u);
    EXPECT_EQ(history[0]->Result, "OK");
    EXPECT_EQ(history[1]->Result, "Error: The image is too small. It needs at least 0.01 MP.");
    EXPECT_EQ(history[2]->Result, "Error: No such file or directory");
    EXPECT_TRUE(history[3]->Result.startsWith("OK Possible duplicate of anna.jpg"))
        << "the history doesn't say that both documents are the same white page";
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(Platform().notes, QStringList("2 releases added"));
}

TEST_F(AddReleasesTest, APdfIsStoredTogetherWithAPictureOfItsFirstPage) {
    QFile pdf(GetTempPath("form.pdf"));
    ASSERT_TRUE(pdf.open(QFile::WriteOnly));
    // A green page of 200 by 100 points.
    pdf.write("%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
              "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R>>endobj\n"
              "4 0 obj<</Length 26>>stream\n0 1 0 rg 0 0 200 100 re f \nendstream endobj\n"
              "trailer<</Root 1 0 R/Size 5>>\n%%EOF\n");
    pdf.close();
    QFile broken(GetTempPath("broken.pdf"));
    ASSERT_TRUE(broken.open(QFile::WriteOnly) && broken.write("no document") > 0);
    broken.close();
    WaitFor(Macros::AddReleases().ImportAsync({pdf.fileName(), broken.fileName()}, ReleaseType::Property));
    ASSERT_EQ(Dbs::Releases().Count(), 1);
    const auto release = Dbs::Releases().GetForName("form");
    ASSERT_TRUE(release);
    EXPECT_EQ(release->MimeType(), "application/pdf");
    EXPECT_EQ(QFileInfo(release->UploadPath()).size(), pdf.size());
    const QImage page(release->GetImagePath(ImgSize::Release));
    EXPECT_EQ(page.size(), QSize(1600, 800));
    EXPECT_GT(page.pixelColor(800, 400).green(), 240);
    EXPECT_LT(page.pixelColor(800, 400).red(), 20);
    EXPECT_EQ(Dbs::History().AsList().back()->Result, "Error: Invalid file");
}

TEST_F(AddReleasesTest, AReleaseCanBeATiffFile) {
    WaitFor(Macros::AddReleases().ImportAsync({PaintDocument("scan.tif", 2480, 3508, "TIFF")}, ReleaseType::Model));
    const auto scan = Dbs::Releases().GetForName("scan");
    ASSERT_TRUE(scan);
    EXPECT_EQ(QImage(scan->UploadPath()).height(), 1600);
}

TEST_F(AddReleasesTest, DocumentsThatAreAddedDuringAnImportFollowIt) {
    auto running = Macros::AddReleases().ImportAsync({PaintDocument("anna.jpg")}, ReleaseType::Model);
    WaitFor(Macros::AddReleases().ImportAsync({PaintDocument("house.jpg")}, ReleaseType::Property));
    WaitFor(std::move(running));
    EXPECT_EQ(Dbs::Releases().GetForName("house.jpg")->Type(), ReleaseType::Property);
    EXPECT_EQ(Dbs::Releases().GetForName("anna.jpg")->Type(), ReleaseType::Model);
}

} // namespace

} // namespace Velmora
