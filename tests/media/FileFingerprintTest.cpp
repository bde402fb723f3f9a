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

    /// Returns a box of an MP4 file. The field with its size takes four bytes, or eight more if
    /// `hasLongSize` is true.
    static QByteArray MakeBox(const QByteArray& type, const QByteArray& content, bool hasLongSize = false) {
        QByteArray header(hasLongSize ? 16 : 8, '\0');
        qToBigEndian(quint32(hasLongSize ? 1 : header.size() + content.size()), header.data());
        header.replace(4, 4, type);
        if (hasLongSize)
            qToBigEndian(quint64(header.size() + content.size()), header.data() + 8);
        return header + content;
    }

    static QByteArray MakeClip(const QByteArray& rating, const QByteArray& pictures, bool hasLongSize = false) {
        return MakeBox("ftyp", "qt  ") + MakeBox("moov", rating) + MakeBox("mdat", pictures, hasLongSize);
    }

    QByteArray GetPictureDigest(const QString& name, const QByteArray& content) {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        file.close();
        return FileFingerprint::Read(file.fileName()).PictureDigest;
    }

    /// The part of a clip with its pictures. The program reads it in several steps.
    static inline const QByteArray Pictures{3'000'000, 'm'};
};

TEST_F(FileFingerprintTest, OnlyWhatAViewerShowsChangesThePictureOfAPhoto) {
    const QByteArray photo = MakeJpeg(Qt::blue), comment("\xFF\xFE\0\7*****", 9);

    const struct {
        const char* change;
        QByteArray newContent;
        bool hasSamePicture = false;
    } cases[] = {
        {.change = "another color", .newContent = MakeJpeg(Qt::red)},
        {.change = "a color profile", .newContent = MakeJpeg(Qt::blue, QColorSpace::AdobeRgb)},
        {.change = "a comment", .newContent = InsertAtStart(photo, comment), .hasSamePicture = true},
        {.change = "a preview that the camera appends",
         .newContent = photo + MakeJpeg(Qt::red),
         .hasSamePicture = true},
    };

    for (const auto& c : cases)
        EXPECT_EQ(GetPictureDigest("a.jpg", c.newContent) == GetPictureDigest("a.jpg", photo), c.hasSamePicture)
            << c.change;
}

TEST_F(FileFingerprintTest, AByteThatViewersSkipDoesNotChangeThePictureOfAPhoto) {
    // A JPEG file consists of segments. Viewers skip bytes between two segments, and show the rest.
    const QByteArray blue = MakeJpeg(Qt::blue), red = MakeJpeg(Qt::red);
    EXPECT_EQ(GetPictureDigest("a.jpg", InsertAtStart(blue, "*")), GetPictureDigest("a.jpg", blue));
    EXPECT_NE(GetPictureDigest("a.jpg", InsertAtStart(red, "*")), GetPictureDigest("a.jpg", blue))
        << "the picture behind the byte was ignored";
}

TEST_F(FileFingerprintTest, ADamagedPhotoDoesNotCrashTheProgram) {
    // Each segment of a JPEG file contains its own length, which is at least 2. In this file, it is 0.
    const QByteArray photo = MakeJpeg(Qt::blue), damaged = photo.first(2) + QByteArray("\xFF\xDB\0\0", 4);
    EXPECT_NE(GetPictureDigest("a.jpg", damaged), GetPictureDigest("a.jpg", photo));
}

TEST_F(FileFingerprintTest, ARatingLeavesThePicturesOfAClipTheSame) {
    const QByteArray clip = GetPictureDigest("a.mov", MakeClip("*", Pictures));
    EXPECT_EQ(GetPictureDigest("a.mov", MakeClip("*****", Pictures)), clip);
    EXPECT_NE(GetPictureDigest("a.mov", MakeClip("*", Pictures + "one more")), clip);
}

TEST_F(FileFingerprintTest, ThePicturesOfAClipStayTheSameIfAProgramWritesTheirSizeInTheLongForm) {
    // Clips of more than 4 GB need this form, and some programs always use it.
    EXPECT_EQ(GetPictureDigest("a.mov", MakeClip("*", Pictures, /*hasLongSize*/ true)),
              GetPictureDigest("a.mov", MakeClip("*", Pictures)));
}

TEST_F(FileFingerprintTest, ADamagedClipWithoutPicturesIsComparedAsAWhole) {
    EXPECT_NE(GetPictureDigest("a.mov", MakeClip("*", {})), GetPictureDigest("a.mov", MakeClip("**", {})));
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
