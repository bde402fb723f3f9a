#include "media/FileFingerprint.h"

#include "support/SampleUploads.h"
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

    /// The part of a clip with its pictures. The program reads it in several steps.
    static inline const QByteArray Pictures{3'000'000, 'm'};

    struct Clip {
        QByteArray rating = "*";
        QByteArray date = "2024";
        /// How the track with the pictures is turned.
        char direction = 'N';
        /// Which part of the track a player shows.
        QByteArray cut = "all";
        QByteArray pictures = Pictures;
        bool hasLongSize = false;
        bool beginsWithPictures = false;
    };

    static QByteArray MakeFile(const Clip& clip) {
        // The header of a track ends with 44 bytes for its direction and its size.
        const QByteArray track =
            MakeBox("tkhd", clip.date + QByteArray(44, clip.direction)) + MakeBox("edts", MakeBox("elst", clip.cut));
        const QByteArray movie = MakeBox("moov", MakeBox("trak", track) + MakeBox("udta", clip.rating));
        const QByteArray media = MakeBox("mdat", clip.pictures, clip.hasLongSize);
        return MakeBox("ftyp", "qt  ") + (clip.beginsWithPictures ? media + movie : movie + media);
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

TEST_F(FileFingerprintTest, OnlyWhatAViewerShowsChangesThePictureOfAClip) {
    const struct {
        const char* change;
        Clip newContent;
        bool hasSamePicture = false;
    } cases[] = {
        {.change = "more pictures", .newContent = {.pictures = Pictures + "one more"}},
        {.change = "turned", .newContent = {.direction = 'E'}},
        {.change = "cut without encoding it again", .newContent = {.cut = "the end"}},
        {.change = "a rating", .newContent = {.rating = "*****"}, .hasSamePicture = true},
        {.change = "a date", .newContent = {.date = "2025"}, .hasSamePicture = true},
        {.change = "another order", .newContent = {.beginsWithPictures = true}, .hasSamePicture = true},
        // Clips of more than 4 GB need this form, and some programs always use it.
        {.change = "the size in its long form", .newContent = {.hasLongSize = true}, .hasSamePicture = true},
    };

    const QByteArray clip = GetPictureDigest("a.mov", MakeFile({}));
    for (const auto& c : cases)
        EXPECT_EQ(GetPictureDigest("a.mov", MakeFile(c.newContent)) == clip, c.hasSamePicture) << c.change;
}

TEST_F(FileFingerprintTest, TheTimeOfAClipComesFromItsHeader) {
    // The header begins with its version. In version 1, the time has eight bytes. Some programs write 0.
    const QByteArray hour("\0\0\x0E\x10", 4), zero(4, '\0');

    const struct {
        const char* name;
        QByteArray header;
        std::optional<DateTime> expected;
    } cases[] = {
        {"version 0", zero + hour + zero, DateTime::FromDate({1904, 1, 1}).AddSeconds(3600)},
        {"version 1", "\1" + zero.first(3) + zero + hour, DateTime::FromDate({1904, 1, 1}).AddSeconds(3600)},
        {"no time", zero + zero + zero, {}},
        {"damaged", zero + hour, {}},
    };

    for (const auto& c : cases) {
        const QString path = GetTempPath("a.mov");
        SampleUploads::WriteFile(path, MakeBox("moov", MakeBox("mvhd", c.header)) + MakeBox("mdat", "*"));
        EXPECT_EQ(FileFingerprint::Read(path).TakenAt, c.expected) << c.name;
    }
}

TEST_F(FileFingerprintTest, ADamagedTrackDoesNotHideThePicturesOfAClip) {
    // This track says that it is longer than the whole file.
    const QByteArray start = MakeBox("moov", QByteArray("\x7F\0\0\0trak", 8) + "*");
    const QByteArray clip = GetPictureDigest("a.mov", start + MakeBox("mdat", Pictures));
    // If the program found no pictures, it would digest the whole file, and the empty box would matter.
    EXPECT_EQ(GetPictureDigest("a.mov", start + MakeBox("free", "*") + MakeBox("mdat", Pictures)), clip);
    EXPECT_NE(GetPictureDigest("a.mov", start + MakeBox("mdat", "others")), clip);
}

TEST_F(FileFingerprintTest, ADamagedClipWithoutPicturesIsComparedAsAWhole) {
    EXPECT_NE(GetPictureDigest("a.mov", MakeFile({.rating = "*", .pictures = {}})),
              GetPictureDigest("a.mov", MakeFile({.rating = "**", .pictures = {}})));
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
