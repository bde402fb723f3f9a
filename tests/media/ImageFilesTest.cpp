#include "media/ImageFiles.h"

#include "media/Img.h"
#include "runtime/Phrase.h"
#include "submission/Release.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QFile>
#include <QImage>
#include <QPainter>

#include <exiv2/exiv2.hpp>

namespace Velmora {

namespace {

class ImageFilesTest : public TestWorld {
protected:
    ImageFilesTest() { Env::Init(Env::Current().AccountDirName); }

    QString SavePicture(const QImage& image, const char* format = "JPEG") {
        const QString path = GetTempPath("picture");
        EXPECT_TRUE(image.save(path, format));
        return path;
    }

    static QImage MakePicture(int width, int height, QImage::Format format = QImage::Format_RGB32) {
        QImage image(width, height, format);
        image.fill(Qt::darkGreen);
        return image;
    }

    QString WriteFile(const char* name, const QByteArray& bytes) {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
        return file.fileName();
    }

    QImage ReadPreview(ImgSize size) const { return QImage(Img::GetFilePathForImage(size, id, ImgType::jpg)); }

    const QUuid id = QUuid::createUuid();
};

TEST_F(ImageFilesTest, TheLongEdgeOfAPreviewHas800Or300Pixels) {
    const struct {
        QSize original, large, small;
    } cases[] = {
        {.original = {3000, 2000}, .large = {800, 533}, .small = {300, 200}},
        {.original = {2000, 3000}, .large = {533, 800}, .small = {200, 300}},
        {.original = {1000, 1000}, .large = {800, 800}, .small = {300, 300}},
        {.original = {4000, 2250}, .large = {800, 450}, .small = {300, 168}},
        {.original = {600, 400}, .large = {800, 533}, .small = {300, 200}},
        {.original = {3000, 1}, .large = {800, 1}, .small = {300, 1}},
    };

    for (const auto& [original, large, small] : cases) {
        const auto result =
            ImageFiles::CreateAllFilesFromOrig(SavePicture(MakePicture(original.width(), original.height())), id, {});
        EXPECT_EQ(result.Error, "");
        EXPECT_EQ(QSize(result.Width, result.Height), original);
        EXPECT_EQ(ReadPreview(ImgSize::Large).size(), large);
        EXPECT_EQ(ReadPreview(ImgSize::Small).size(), small);
        EXPECT_EQ(ReadPreview(ImgSize::Small).pixelColor(0, 0).green(), QColor(Qt::darkGreen).green());
    }
}

TEST_F(ImageFilesTest, PicturesThatTheAgencyDoesNotAcceptAreRefused) {
    const auto check = [&](const QString& path, qint64 minPixels = 0) {
        return ImageFiles::CreateAllFilesFromOrig(path, id, {.MinPixels = minPixels}).Error;
    };
    EXPECT_EQ(check(SavePicture(MakePicture(100, 100)), 10'000), "");
    EXPECT_EQ(check(SavePicture(MakePicture(100, 99)), 10'000), "The image is too small. It needs at least 0.01 MP.");
    EXPECT_TRUE(check(SavePicture(MakePicture(100, 100, QImage::Format_Grayscale8))).contains("Grayscale"));
    EXPECT_EQ(check(SavePicture(MakePicture(100, 100), "PNG")), Env::rsc(Phrase::NotAJpegFile));
    EXPECT_EQ(
        ImageFiles::CreateAllFilesFromOrig(SavePicture(MakePicture(100, 100), "PNG"), id, {.CheckFormat = false}).Error,
        "");

    // Remove the end of a file.
    const QString path = SavePicture(MakePicture(2000, 1500));
    QFile file(path);
    ASSERT_TRUE(file.resize(file.size() * 3 / 4));
    EXPECT_EQ(check(path), "Invalid file");
    EXPECT_EQ(check(GetTempPath("none")), "No such file or directory");
}

TEST_F(ImageFilesTest, ReleasePicturesAreShrunkAndTheSmallOneCanShowThePortrait) {
    QImage document = MakePicture(3000, 2000);
    // The small picture can show only this part, where forms have the portrait of the model.
    QPainter(&document).fillRect(1950, 200, 750, 500, Qt::red);
    const QString path = SavePicture(document);
    EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(path, id, true), 3000 * 2000);
    EXPECT_EQ(ReadPreview(ImgSize::Release).size(), QSize(1600, 1067));
    EXPECT_EQ(ReadPreview(ImgSize::Large).size(), QSize(800, 533));
    EXPECT_EQ(ReadPreview(ImgSize::Small).size(), QSize(300, 200));
    EXPECT_GT(ReadPreview(ImgSize::Small).pixelColor(150, 100).red(), 240) << "the small picture lacks the portrait";
    ImageFiles::CreateScaledReleaseFromOrig(path, id, false);
    EXPECT_LT(ReadPreview(ImgSize::Small).pixelColor(150, 100).red(), 20)
        << "the small picture shows only the portrait, not the whole page";

    ImageFiles::CreateScaledReleaseFromOrig(SavePicture(MakePicture(500, 400)), id, false);
    EXPECT_EQ(ReadPreview(ImgSize::Large).size(), QSize(500, 400));
}

TEST_F(ImageFilesTest, ReleasesThatAreTooSmallOrMissingLeaveNoPictures) {
    EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(SavePicture(MakePicture(100, 99)), id, true), 100 * 99);
    EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(GetTempPath("none"), id, true), 0);
    EXPECT_TRUE(ReadPreview(ImgSize::Small).isNull());
}

/// Returns a grey TIFF file that contains pictures of these sizes.
QByteArray MakeTiff(const std::vector<QSize>& pictures) {
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(0x4949) << quint16(42) << quint32(8);
    for (const QSize size : pictures) {
        constexpr quint32 Long = 4, Fields = 9, DirectorySize = 2 + Fields * 12 + 4;
        const quint32 length = quint32(size.width() * size.height());
        const quint32 data = quint32(bytes.size()) + DirectorySize;
        // The numbers of the tags for the size, the format and the position of the pixels.
        const std::pair<int, quint32> fields[Fields] = {
            {256, size.width()},  {257, size.height()}, {258, 8}, {259, 1}, {262, 1}, {273, data}, {277, 1},
            {278, size.height()}, {279, length}};
        out << quint16(Fields);
        for (const auto& [tag, value] : fields)
            out << quint16(tag) << quint16(Long) << quint32(1) << value;
        out << (size == pictures.back() ? 0 : data + length);
        out.writeRawData(QByteArray(length, '\x80').constData(), int(length));
    }
    return bytes;
}

TEST_F(ImageFilesTest, AScanWithSeveralPagesIsRefusedBecauseOnlyTheFirstWouldBeUploaded) {
    const auto importScan = [&](const std::vector<QSize>& pictures) {
        return ImageFiles::CreateScaledReleaseFromOrig(WriteFile("scan.tif", MakeTiff(pictures)), id, false);
    };
    EXPECT_EQ(importScan({{300, 400}}), 300 * 400);
    EXPECT_EQ(importScan({{300, 400}, {90, 120}}), 300 * 400) << "a scanner's thumbnail was taken for a page";
    EXPECT_EQ(ReadPreview(ImgSize::Release).size(), QSize(300, 400));
    EXPECT_THROW(importScan({{300, 400}, {90, 120}, {300, 401}}), Exception);
}

TEST_F(ImageFilesTest, AScanInBlackAndWhiteKeepsItsThinLines) {
    constexpr int LineDistance = 30, AlmostWhite = 220;
    QImage scan(3000, 2000, QImage::Format_RGB32);
    scan.fill(Qt::white);
    QPainter pen(&scan);
    for (int x = LineDistance; x < scan.width(); x += LineDistance)
        pen.fillRect(x, 0, 1, scan.height(), Qt::black);
    pen.end();
    scan.convertTo(QImage::Format_Mono);

    for (const char* format : {"PNG", "TIFF"}) {
        EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(SavePicture(scan, format), id, false), 3000 * 2000);
        const QImage page = ReadPreview(ImgSize::Release);
        int holes = 0;
        for (int x = LineDistance; x < scan.width(); x += LineDistance)
            for (int y = 0; y < page.height(); ++y) {
                const int lineX = x * page.width() / scan.width();
                holes +=
                    std::min(page.pixelColor(lineX, y).value(), page.pixelColor(lineX + 1, y).value()) > AlmostWhite;
            }
        EXPECT_EQ(holes, 0) << "lines have gaps after reading " << format;
    }
}

// QImage has had a format for CMYK pictures since Qt 6.8.
#if QT_VERSION >= QT_VERSION_CHECK(6, 8, 0)

TEST_F(ImageFilesTest, AReleaseInCmykIsConvertedToRgb) {
    const QString path = SavePicture(MakePicture(300, 200).convertToFormat(QImage::Format_CMYK8888));
    ASSERT_EQ(QImage(path).format(), QImage::Format_CMYK8888);
    ImageFiles::CreateScaledReleaseFromOrig(path, id, false);
    for (const ImgSize size : {ImgSize::Release, ImgSize::Large, ImgSize::Small})
        EXPECT_EQ(ReadPreview(size).format(), QImage::Format_RGB32);
}

#endif

TEST_F(ImageFilesTest, AnSvgFileWithAPhotosNameAndAHeaderWithAHugeSizeAreRefused) {
    // The SVG file shows another file from the user's disk.
    const QString other = SavePicture(MakePicture(300, 300), "PNG");
    const QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
                               "width='300' height='300'><image width='300' height='300' xlink:href='"
                               + other.toUtf8() + "'/></svg>";
    EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(WriteFile("photo.jpg", drawing), id, false), 0);

    QFile file(SavePicture(MakePicture(300, 300)));
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const qint64 frame = file.readAll().indexOf("\xFF\xC0");
    // Write a size of 65,500 × 65,500 pixels into the header.
    ASSERT_TRUE(file.seek(frame + 5) && file.write("\xFF\xDC\xFF\xDC") == 4 && file.flush());
    EXPECT_TRUE(ImageFiles::CreateAllFilesFromOrig(file.fileName(), id, {}).Error.startsWith("The file is too large"));
}

/// Returns a PDF file with a page of 200 × 100 points. A form field on its left half is filled in with black.
QByteArray MakePdfForm(const QByteArray& trailer = {}) {
    return "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>endobj\n"
           "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
           "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[4 0 R]>>endobj\n"
           "4 0 obj<</Type/Annot/Subtype/Widget/FT/Tx/T(born)/V(x)/F 4/Rect[0 0 100 100]/AP<</N 5 0 R>>>>endobj\n"
           "5 0 obj<</Type/XObject/Subtype/Form/BBox[0 0 100 100]/Length 21>>stream\n0 g 0 0 100 100 re f \n"
           "endstream endobj\ntrailer<</Root 1 0 R/Size 6"
           + trailer + ">>\n%%EOF\n";
}

TEST_F(ImageFilesTest, ThePictureOfAPdfFormShowsItsFilledInFields) {
    EXPECT_GT(ImageFiles::CreateScaledReleaseFromOrig(WriteFile("form.pdf", MakePdfForm()), id, false), 0);
    const QImage page = ReadPreview(ImgSize::Release);
    EXPECT_EQ(page.size(), QSize(1600, 800));
    EXPECT_LT(page.pixelColor(400, 400).value(), 10) << "the form field is empty";
    EXPECT_GT(page.pixelColor(1200, 400).value(), 245) << "the paper isn't white";
}

TEST_F(ImageFilesTest, APdfThatNeedsAPasswordIsRefusedWithThisReason) {
    const QByteArray key = '<' + QByteArray(64, '7') + '>';
    const QByteArray locked =
        MakePdfForm("/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O" + key + "/U" + key + ">>");
    try {
        ImageFiles::CreateScaledReleaseFromOrig(WriteFile("locked.pdf", locked), id, false);
        FAIL() << "the document was accepted";
    } catch (const Exception& e) {
        EXPECT_EQ(e.Message(), Env::rsc(Phrase::PdfNeedsPassword));
    }
}

TEST_F(ImageFilesTest, EveryThirdPixelOfAPictureIsReturned) {
    QImage row = MakePicture(3, 1);
    EXPECT_EQ(ImageFiles::GetPixelsForImagePath(SavePicture(row, "PNG")).size(), 1u);
    QImage square = MakePicture(2, 2);
    square.setPixelColor(1, 1, Qt::white);
    EXPECT_EQ(ImageFiles::GetPixelsForImagePath(SavePicture(square, "PNG")),
              (std::vector<QRgb>{QColor(Qt::darkGreen).rgb(), QColor(Qt::white).rgb()}));
    EXPECT_TRUE(ImageFiles::GetPixelsForImagePath(GetTempPath("none")).empty());
}

TEST_F(ImageFilesTest, AJpegFileWithFillBytesBeforeAMarkerIsAccepted) {
    QFile file(SavePicture(MakePicture(600, 400)));
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray bytes = file.readAll().insert(2, "\xFF\xFF\xFF");
    ASSERT_TRUE(file.seek(0) && file.write(bytes) == bytes.size() && file.flush());
    EXPECT_EQ(ImageFiles::CreateAllFilesFromOrig(file.fileName(), id, {}).Error, "");
}

TEST_F(ImageFilesTest, APhotoWithTheExifMarkOfAdobeRgbIsConvertedToSrgb) {
    QImage leaf = MakePicture(600, 400);
    leaf.fill(QColor(100, 160, 60));
    const QString path = SavePicture(leaf);
    const auto image = Exiv2::ImageFactory::open(path.toStdString());
    image->exifData()["Exif.Iop.InteroperabilityIndex"] = "R03";
    image->writeMetadata();
    ImageFiles::CreateAllFilesFromOrig(path, id, {});
    EXPECT_LT(ReadPreview(ImgSize::Small).pixelColor(10, 10).red(), 75)
        << "the colour wasn't converted: in sRGB, this green has less red";
}

} // namespace

} // namespace Velmora
