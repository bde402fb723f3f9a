#include "media/ImageFiles.h"

#include "media/Img.h"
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

    QString Save(const QImage& image, const char* format = "JPEG") {
        const QString path = Folder("picture");
        EXPECT_TRUE(image.save(path, format));
        return path;
    }

    static QImage Plain(int width, int height, QImage::Format format = QImage::Format_RGB32) {
        QImage image(width, height, format);
        image.fill(Qt::darkGreen);
        return image;
    }

    QImage Made(ImgSize size) const { return QImage(Img::GetFilePathForImage(size, id, ImgType::jpg)); }

    const QUuid id = QUuid::createUuid();
};

TEST_F(ImageFilesTest, AnAssetsPreviewsHaveALongEdgeOfTheirSize) {
    const struct {
        QSize original, large, small;
    } cases[] = {
        {{3000, 2000}, {800, 533}, {300, 200}}, {{2000, 3000}, {533, 800}, {200, 300}},
        {{1000, 1000}, {800, 800}, {300, 300}}, {{4000, 2250}, {800, 450}, {300, 168}},
        {{600, 400}, {800, 533}, {300, 200}},   {{3000, 1}, {800, 1}, {300, 1}},
    };

    for (const auto& [original, large, small] : cases) {
        const auto result =
            ImageFiles::CreateAllFilesFromOrig(Save(Plain(original.width(), original.height())), id, {});
        EXPECT_EQ(result.Error, "");
        EXPECT_EQ(QSize(result.Width, result.Height), original);
        EXPECT_EQ(Made(ImgSize::Large).size(), large);
        EXPECT_EQ(Made(ImgSize::Small).size(), small);
        EXPECT_EQ(Made(ImgSize::Small).pixelColor(0, 0).green(), QColor(Qt::darkGreen).green());
    }
}

TEST_F(ImageFilesTest, WhatTheAgencyWouldNotTakeIsRefused) {
    QImage clear = Plain(100, 100, QImage::Format_ARGB32);
    clear.setPixelColor(0, 0, Qt::transparent);
    const auto check = [&](const QString& path, qint64 minimum = 0) {
        return ImageFiles::CreateAllFilesFromOrig(path, id, {.MinPixels = minimum}).Error;
    };
    EXPECT_EQ(check(Save(Plain(100, 100)), 10'000), "");
    EXPECT_EQ(check(Save(Plain(100, 99)), 10'000), "The image is too small. It needs at least 0.01 MP.");
    EXPECT_TRUE(check(Save(Plain(100, 100, QImage::Format_Grayscale8))).contains("Grayscale"));
    EXPECT_TRUE(check(Save(clear, "PNG")).contains("RGBA"));
    EXPECT_EQ(ImageFiles::CreateAllFilesFromOrig(Save(clear, "PNG"), id, {.CheckColour = false}).Error, "");

    const QString path = Save(Plain(2000, 1500));
    QFile file(path);
    ASSERT_TRUE(file.resize(file.size() * 3 / 4));
    EXPECT_EQ(check(path), "Invalid file");
    EXPECT_EQ(check(Folder("none")), "No such file or directory");
}

TEST_F(ImageFilesTest, AReleaseFitsItsBoxesAndShowsTheModel) {
    QImage form = Plain(3000, 2000);
    QPainter(&form).fillRect(1950, 200, 750, 500, Qt::red);
    const QString path = Save(form);
    EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(path, id, true), 6'000'000);
    EXPECT_EQ(Made(ImgSize::Release).size(), QSize(1600, 1067));
    EXPECT_EQ(Made(ImgSize::Large).size(), QSize(800, 533));
    EXPECT_EQ(Made(ImgSize::Small).size(), QSize(300, 200));
    EXPECT_GT(Made(ImgSize::Small).pixelColor(150, 100).red(), 240);
    ImageFiles::CreateScaledReleaseFromOrig(path, id, false);
    EXPECT_LT(Made(ImgSize::Small).pixelColor(150, 100).red(), 20);

    ImageFiles::CreateScaledReleaseFromOrig(Save(Plain(500, 400)), id, false);
    EXPECT_EQ(Made(ImgSize::Large).size(), QSize(500, 400));
}

TEST_F(ImageFilesTest, ReleasesThatAreNoPicturesLeaveNothing) {
    EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(Save(Plain(100, 99)), id, true), 9900);
    EXPECT_EQ(ImageFiles::CreateScaledReleaseFromOrig(Folder("none"), id, true), 0);
    EXPECT_TRUE(Made(ImgSize::Small).isNull());
}

TEST_F(ImageFilesTest, EveryThirdPixelIsASample) {
    QImage row = Plain(3, 1);
    EXPECT_EQ(ImageFiles::GetPixelsForImagePath(Save(row, "PNG")).size(), 1u);
    QImage square = Plain(2, 2);
    square.setPixelColor(1, 1, Qt::white);
    EXPECT_EQ(ImageFiles::GetPixelsForImagePath(Save(square, "PNG")),
              (std::vector<QRgb>{QColor(Qt::darkGreen).rgb(), QColor(Qt::white).rgb()}));
    EXPECT_TRUE(ImageFiles::GetPixelsForImagePath(Folder("none")).empty());
}

TEST_F(ImageFilesTest, FillBytesBeforeAMarkerDoNoHarm) {
    QFile file(Save(Plain(600, 400)));
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray bytes = file.readAll().insert(2, "\xFF\xFF\xFF");
    ASSERT_TRUE(file.seek(0) && file.write(bytes) == bytes.size() && file.flush());
    EXPECT_EQ(ImageFiles::CreateAllFilesFromOrig(file.fileName(), id, {}).Error, "");
}

TEST_F(ImageFilesTest, AdobeRgbAsCamerasMarkItKeepsItsColours) {
    QImage leaf = Plain(600, 400);
    leaf.fill(QColor(100, 160, 60));
    const QString path = Save(leaf);
    const auto image = Exiv2::ImageFactory::open(path.toStdString());
    image->exifData()["Exif.Iop.InteroperabilityIndex"] = "R03";
    image->writeMetadata();
    ImageFiles::CreateAllFilesFromOrig(path, id, {});
    EXPECT_LT(Made(ImgSize::Small).pixelColor(10, 10).red(), 75) << "in sRGB that green has less red";
}

} // namespace

} // namespace Velmora
