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

    /// Imports an asset with this picture. Returns why the picture was refused, or an empty text if it was accepted.
    QString ImportPhoto(const QString& path, ImageFiles::PreviewOptions options = {}) {
        return ImageFiles::CreateAllFilesFromOrig(path, id, options).Error;
    }

    /// Imports the document of a release. Returns its number of pixels, or 0 if it can't be read.
    qint64 ImportReleaseAndCountPixels(const QString& path) {
        return ImageFiles::CreateScaledReleaseFromOrig(path, id, /*showPortrait*/ false);
    }

    /// Returns a picture that the import has made: a small or large one, or the page of a release.
    QImage ReadPreview(ImgSize size) const { return QImage(Img::GetFilePathForImage(size, id, ImgType::jpg)); }

    /// The ID of the asset or release that the tests import.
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
        // A smaller picture is enlarged.
        {.original = {600, 400}, .large = {800, 533}, .small = {300, 200}},
        // Each edge has at least one pixel.
        {.original = {3000, 1}, .large = {800, 1}, .small = {300, 1}},
    };

    for (const auto& [original, large, small] : cases) {
        const QString photo = SavePicture(MakePicture(original.width(), original.height()));
        const auto result = ImageFiles::CreateAllFilesFromOrig(photo, id, {});
        EXPECT_EQ(result.Error, "");
        EXPECT_EQ(QSize(result.Width, result.Height), original);
        EXPECT_EQ(ReadPreview(ImgSize::Large).size(), large);
        EXPECT_EQ(ReadPreview(ImgSize::Small).size(), small);
        EXPECT_EQ(ReadPreview(ImgSize::Small).pixelColor(0, 0).green(), QColor(Qt::darkGreen).green());
    }
}

TEST_F(ImageFilesTest, AnAssetWithTooFewPixelsIsRefused) {
    const ImageFiles::PreviewOptions tenThousandPixels = {.MinPixels = 10'000};
    EXPECT_EQ(ImportPhoto(SavePicture(MakePicture(100, 100)), tenThousandPixels), "");
    EXPECT_EQ(ImportPhoto(SavePicture(MakePicture(100, 99)), tenThousandPixels),
              "The image is too small. It needs at least 0.01 MP.");
}

TEST_F(ImageFilesTest, AnAssetWithoutColoursIsRefused) {
    EXPECT_TRUE(ImportPhoto(SavePicture(MakePicture(100, 100, QImage::Format_Grayscale8))).contains("Grayscale"));
}

TEST_F(ImageFilesTest, AnAssetThatIsNoJpegFileIsRefusedUnlessTheFormatDoesNotMatter) {
    const QString png = SavePicture(MakePicture(100, 100), "PNG");
    EXPECT_EQ(ImportPhoto(png), Env::rsc(Phrase::NotAJpegFile));
    EXPECT_EQ(ImportPhoto(png, {.CheckFormat = false}), "");
}

TEST_F(ImageFilesTest, AnIncompleteOrMissingFileIsRefused) {
    QFile photo(SavePicture(MakePicture(2000, 1500)));
    ASSERT_TRUE(photo.resize(photo.size() * 3 / 4));
    EXPECT_EQ(ImportPhoto(photo.fileName()),
              "Part of the file is missing. If it is still being written, try again afterwards.");
    EXPECT_THROW(ImportReleaseAndCountPixels(photo.fileName()), Exception);
    EXPECT_EQ(ImportPhoto(GetTempPath("none")), "No such file or directory");
}

TEST_F(ImageFilesTest, AnAssetWhoseFileHasOtherDataAfterThePictureIsAccepted) {
    QFile photo(SavePicture(MakePicture(2000, 1500)));
    ASSERT_TRUE(photo.open(QFile::Append));
    photo.write("Data of the camera");
    photo.close();
    EXPECT_EQ(ImportPhoto(photo.fileName()), "");
}

TEST_F(ImageFilesTest, AReleaseGetsPicturesInThreeSizes) {
    EXPECT_EQ(ImportReleaseAndCountPixels(SavePicture(MakePicture(3000, 2000))), 3000 * 2000);
    EXPECT_EQ(ReadPreview(ImgSize::Release).size(), QSize(1600, 1067));
    EXPECT_EQ(ReadPreview(ImgSize::Large).size(), QSize(800, 533));
    EXPECT_EQ(ReadPreview(ImgSize::Small).size(), QSize(300, 200));
}

TEST_F(ImageFilesTest, TheDocumentOfAReleaseIsNotEnlarged) {
    ImportReleaseAndCountPixels(SavePicture(MakePicture(500, 400)));
    EXPECT_EQ(ReadPreview(ImgSize::Large).size(), QSize(500, 400));
}

TEST_F(ImageFilesTest, TheSmallPictureOfAReleaseShowsThePortraitOfTheModelOrTheWholePage) {
    QImage document = MakePicture(3000, 2000);
    // Release forms have the portrait of the model in this part. Here, it is red, and the rest is green.
    QPainter(&document).fillRect(1950, 200, 750, 500, Qt::red);
    const QString path = SavePicture(document);
    const auto getRednessOfSmallPicture = [&](bool showPortrait) {
        ImageFiles::CreateScaledReleaseFromOrig(path, id, showPortrait);
        EXPECT_EQ(ReadPreview(ImgSize::Small).size(), QSize(300, 200));
        return ReadPreview(ImgSize::Small).pixelColor(150, 100).red();
    };
    EXPECT_GT(getRednessOfSmallPicture(/*showPortrait*/ true), 240) << "the small picture lacks the portrait";
    EXPECT_LT(getRednessOfSmallPicture(/*showPortrait*/ false), 20) << "the small picture doesn't show the whole page";
}

TEST_F(ImageFilesTest, AReleaseThatIsTooSmallOrMissingGetsNoPictures) {
    // A document needs at least 10,000 pixels. If it has fewer, their number is returned all the same, so that the
    // program can tell the user why the document was refused.
    EXPECT_EQ(ImportReleaseAndCountPixels(SavePicture(MakePicture(100, 99))), 100 * 99);
    EXPECT_TRUE(ReadPreview(ImgSize::Small).isNull()) << "a document that is too small got a picture";
    EXPECT_EQ(ImportReleaseAndCountPixels(GetTempPath("none")), 0);
    EXPECT_TRUE(ReadPreview(ImgSize::Small).isNull()) << "a missing document got a picture";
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
    // Some scanners also store a small picture of the page in the same file. It doesn't count as a page.
    const QSize page(300, 400), secondPage(300, 401), smallPicture(90, 120);
    const auto importScanAndCountPixels = [&](const std::vector<QSize>& pictures) {
        return ImportReleaseAndCountPixels(WriteFile("scan.tif", MakeTiff(pictures)));
    };
    EXPECT_EQ(importScanAndCountPixels({page}), 300 * 400);
    EXPECT_EQ(importScanAndCountPixels({page, smallPicture}), 300 * 400);
    EXPECT_EQ(ReadPreview(ImgSize::Release).size(), page);
    EXPECT_THROW(importScanAndCountPixels({page, smallPicture, secondPage}), Exception);
}

TEST_F(ImageFilesTest, AScanInBlackAndWhiteKeepsItsThinLines) {
    // The scan is white, with black lines of one pixel. The picture of the release is only half as large.
    constexpr int LineDistance = 30, AlmostWhite = 220;
    QImage scan(3000, 2000, QImage::Format_RGB32);
    scan.fill(Qt::white);
    QPainter pen(&scan);
    for (int x = LineDistance; x < scan.width(); x += LineDistance)
        pen.fillRect(x, 0, 1, scan.height(), Qt::black);
    pen.end();
    scan.convertTo(QImage::Format_Mono);

    for (const char* format : {"PNG", "TIFF"}) {
        EXPECT_EQ(ImportReleaseAndCountPixels(SavePicture(scan, format)), 3000 * 2000);
        const QImage page = ReadPreview(ImgSize::Release);
        int gaps = 0;
        for (int x = LineDistance; x < scan.width(); x += LineDistance)
            for (int y = 0; y < page.height(); ++y) {
                // The line may be in either of two columns now.
                const int lineX = x * page.width() / scan.width();
                gaps +=
                    std::min(page.pixelColor(lineX, y).value(), page.pixelColor(lineX + 1, y).value()) > AlmostWhite;
            }
        EXPECT_EQ(gaps, 0) << "lines have gaps after reading " << format;
    }
}

// QImage has had a format for CMYK pictures since Qt 6.8.
#if QT_VERSION >= QT_VERSION_CHECK(6, 8, 0)

TEST_F(ImageFilesTest, AReleaseInTheColoursOfAPrinterIsConvertedToThoseOfAScreen) {
    // Printers use CMYK, and screens RGB.
    const QString path = SavePicture(MakePicture(300, 200).convertToFormat(QImage::Format_CMYK8888));
    ASSERT_EQ(QImage(path).format(), QImage::Format_CMYK8888);
    ImportReleaseAndCountPixels(path);
    for (const ImgSize size : {ImgSize::Release, ImgSize::Large, ImgSize::Small})
        EXPECT_EQ(ReadPreview(size).format(), QImage::Format_RGB32);
}

#endif

TEST_F(ImageFilesTest, ADrawingThatPretendsToBeAPhotoIsRefusedBecauseItCouldShowAnyFileOfTheUser) {
    // An SVG drawing can contain the paths of other pictures, which it then shows. Somebody else may have made it.
    const QString secretPicture = SavePicture(MakePicture(300, 300), "PNG");
    const QByteArray svgDrawing = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
                                  "width='300' height='300'><image width='300' height='300' xlink:href='"
                                  + secretPicture.toUtf8() + "'/></svg>";
    EXPECT_EQ(ImportReleaseAndCountPixels(WriteFile("photo.jpg", svgDrawing)), 0) << "the drawing was accepted";
}

TEST_F(ImageFilesTest, APhotoWhoseHeaderHasAHugeSizeIsRefusedBeforeItFillsTheMemory) {
    QFile photo(SavePicture(MakePicture(300, 300)));
    ASSERT_TRUE(photo.open(QFile::ReadWrite));
    // Write a size of 65,500 × 65,500 pixels into the header.
    const qint64 sizeInHeader = photo.readAll().indexOf("\xFF\xC0") + 5;
    ASSERT_TRUE(photo.seek(sizeInHeader) && photo.write("\xFF\xDC\xFF\xDC") == 4 && photo.flush());
    EXPECT_TRUE(ImportPhoto(photo.fileName()).startsWith("The file is too large"));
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
    // The left half of the page is a form field, which is filled in with black. The right half is empty.
    EXPECT_GT(ImportReleaseAndCountPixels(WriteFile("form.pdf", MakePdfForm())), 0);
    const QImage page = ReadPreview(ImgSize::Release);
    EXPECT_EQ(page.size(), QSize(1600, 800));
    constexpr int AlmostBlack = 10, AlmostWhite = 245;
    EXPECT_LT(page.pixelColor(400, 400).value(), AlmostBlack) << "the form field is empty";
    EXPECT_GT(page.pixelColor(1200, 400).value(), AlmostWhite) << "the paper isn't white";
}

TEST_F(ImageFilesTest, APdfThatNeedsAPasswordIsRefusedWithThisReason) {
    const QByteArray key = '<' + QByteArray(64, '7') + '>';
    const QByteArray locked =
        MakePdfForm("/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O" + key + "/U" + key + ">>");
    try {
        ImportReleaseAndCountPixels(WriteFile("locked.pdf", locked));
        FAIL() << "the document was accepted";
    } catch (const Exception& e) {
        EXPECT_EQ(e.Message(), Env::rsc(Phrase::PdfNeedsPassword));
    }
}

TEST_F(ImageFilesTest, EveryThirdPixelOfAPictureIsReturned) {
    // The program only uses these pixels to find the colors of a picture, so it doesn't need them all.
    EXPECT_EQ(ImageFiles::GetPixelsForImagePath(SavePicture(MakePicture(3, 1), "PNG")).size(), 1u);
    // Of these four pixels, the first and the last are returned.
    QImage square = MakePicture(2, 2);
    square.setPixelColor(1, 1, Qt::white);
    EXPECT_EQ(ImageFiles::GetPixelsForImagePath(SavePicture(square, "PNG")),
              (std::vector<QRgb>{QColor(Qt::darkGreen).rgb(), QColor(Qt::white).rgb()}));
}

TEST_F(ImageFilesTest, AMissingPictureHasNoPixels) {
    EXPECT_TRUE(ImageFiles::GetPixelsForImagePath(GetTempPath("none")).empty());
}

TEST_F(ImageFilesTest, AJpegFileMayHaveFillBytesBetweenItsBlocks) {
    QFile photo(SavePicture(MakePicture(600, 400)));
    ASSERT_TRUE(photo.open(QFile::ReadWrite));
    // The first two bytes mark the file as a JPEG. Then comes the first block.
    const QByteArray bytes = photo.readAll().insert(2, "\xFF\xFF\xFF");
    ASSERT_TRUE(photo.seek(0) && photo.write(bytes) == bytes.size() && photo.flush());
    EXPECT_EQ(ImportPhoto(photo.fileName()), "");
}

TEST_F(ImageFilesTest, APhotoWithTheExifMarkOfAdobeRgbIsConvertedToSrgb) {
    // Cameras write this mark if the colours of a photo are in the colour space Adobe RGB. Screens use sRGB.
    const QColor leafGreen(100, 160, 60);
    QImage leaf = MakePicture(600, 400);
    leaf.fill(leafGreen);
    const QString photo = SavePicture(leaf);
    const auto image = Exiv2::ImageFactory::open(photo.toStdString());
    image->exifData()["Exif.Iop.InteroperabilityIndex"] = "R03";
    image->writeMetadata();
    ImportPhoto(photo);
    EXPECT_LT(ReadPreview(ImgSize::Small).pixelColor(10, 10).red(), 75) << "in sRGB, this green has less red";
}

} // namespace

} // namespace Velmora
