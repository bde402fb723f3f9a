#include "media/FileFingerprint.h"

#include "support/TestWorld.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImage>
#include <QtEndian>

namespace Velmora {

namespace {

/// Tests which changes of a file leave its picture the same.
class FileFingerprintTest : public TestWorld {
protected:
    static QByteArray MakeJpeg(QColor color, const QColorSpace& colorSpace = {}) {
        QImage picture(20, 10, QImage::Format_RGB32);
        picture.fill(color);
        picture.setColorSpace(colorSpace);
        QBuffer file;
        EXPECT_TRUE(picture.save(&file, "JPEG"));
        return file.data();
    }

    /// Inserts bytes after the marker with which each JPEG file begins. It has two bytes.
    static QByteArray InsertAtStart(const QByteArray& jpeg, const QByteArray& bytes) {
        return jpeg.first(2) + bytes + jpeg.sliced(2);
    }

    /// Returns a box of an MP4 file. Its size has four bytes, or eight more if `isLong` is true.
    static QByteArray MakeBox(const QByteArray& type, const QByteArray& content, bool isLong = false) {
        QByteArray header(isLong ? 16 : 8, '\0');
        qToBigEndian(quint32(isLong ? 1 : header.size() + content.size()), header.data());
        header.replace(4, 4, type);
        if (isLong)
            qToBigEndian(quint64(header.size() + content.size()), header.data() + 8);
        return header + content;
    }

    QByteArray GetPictureDigest(const QString& name, const QByteArray& content) {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        file.close();
        return FileFingerprint::Read(file.fileName()).PictureDigest;
    }
};

TEST_F(FileFingerprintTest, OnlyWhatAViewerShowsChangesThePictureOfAPhoto) {
    const QByteArray photo = MakeJpeg(Qt::blue), comment("\xFF\xFE\0\7*****", 9);

    const struct {
        const char* name;
        QByteArray content;
        bool hasSamePicture = false;
    } cases[] = {
        {.name = "a comment", .content = InsertAtStart(photo, comment), .hasSamePicture = true},
        {.name = "a stray byte between segments", .content = InsertAtStart(photo, "*"), .hasSamePicture = true},
        {.name = "other pixels behind a stray byte", .content = InsertAtStart(MakeJpeg(Qt::red), "*")},
        {.name = "a color profile", .content = MakeJpeg(Qt::blue, QColorSpace::AdobeRgb)},
        {.name = "a preview behind the end", .content = photo + MakeJpeg(Qt::red), .hasSamePicture = true},
        {.name = "a segment that is shorter than its own length",
         .content = photo.first(2) + QByteArray("\xFF\xDB\0\0", 4)},
    };

    for (const auto& c : cases)
        EXPECT_EQ(GetPictureDigest("a.jpg", c.content) == GetPictureDigest("a.jpg", photo), c.hasSamePicture) << c.name;
}

TEST_F(FileFingerprintTest, ARatingLeavesThePictureOfAClipTheSame) {
    const QByteArray media(3'000'000, 'm');
    const auto makeClip = [](const QByteArray& rating, const QByteArray& media, bool isLong = false) {
        return MakeBox("ftyp", "qt  ") + MakeBox("moov", rating) + MakeBox("mdat", media, isLong);
    };
    const QByteArray clip = GetPictureDigest("a.mov", makeClip("*", media));
    EXPECT_EQ(GetPictureDigest("a.mov", makeClip("*****", media)), clip);
    EXPECT_EQ(GetPictureDigest("a.mov", makeClip("*", media, /*isLong*/ true)), clip);
    EXPECT_NE(GetPictureDigest("a.mov", makeClip("*", media + 'm')), clip);
    // A damaged clip without media data is compared as a whole.
    EXPECT_NE(GetPictureDigest("a.mov", makeClip("*", {})), GetPictureDigest("a.mov", makeClip("**", {})));
}

TEST_F(FileFingerprintTest, TheTimeOfAFileIsUnknownIfTheFileHasJustBeenWritten) {
    // Another program could write it again in the same moment, and its time would stay the same.
    const QString path = GetTempPath("a.jpg");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    EXPECT_FALSE(FileFingerprint::Read(path).ModifiedAt);
    // The clock of a camera may be wrong.
    for (const int days : {-1, 1}) {
        file.setFileTime(QDateTime::currentDateTime().addDays(days), QFile::FileModificationTime);
        EXPECT_TRUE(FileFingerprint::Read(path).ModifiedAt) << days;
    }
}

} // namespace

} // namespace Velmora
