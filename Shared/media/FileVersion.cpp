#include "media/FileVersion.h"

#include "base/PathCheck.h"
#include "media/FileKind.h"

#include <QCryptographicHash>
#include <QFile>
#include <QtEndian>

#include <exiv2/exiv2.hpp>

namespace Velmora {

namespace {

/// Reads a JPEG file, which consists of segments. Each begins with 0xFF and a byte with its type.
class JpegReader {
public:
    explicit JpegReader(QByteArrayView file) : file_(file) {}

    /// Stores the picture's digest and date. Changes nothing if this isn't a JPEG file.
    void ReadTo(FileVersion& version) {
        if (!file_.startsWith("\xFF\xD8"))
            return;
        for (qsizetype offset = 2; offset >= 0 && offset + 4 <= file_.size();)
            offset = ReadSegment(offset);
        picture_.addData(QByteArray::number(orientation_));
        version.Picture = picture_.result();
        version.TakenAt = takenAt_;
    }

private:
    enum Marker : uchar {
        EndOfImage = 0xD9,
        StartOfScan = 0xDA,
        App0 = 0xE0,
        Exif = 0xE1,
        Adobe = 0xEE,
        App15 = 0xEF,
        Comment = 0xFE
    };

    /// Returns the offset of the next segment, or -1 at the end of the picture. Cameras may append previews there.
    qsizetype ReadSegment(qsizetype offset) {
        const auto marker = uchar(file_[offset + 1]);
        if (uchar(file_[offset]) != 0xFF || marker == EndOfImage)
            return -1;
        // A segment may begin with more than one 0xFF.
        if (marker == 0xFF)
            return offset + 1;
        qsizetype end = offset + 2 + qFromBigEndian<quint16>(file_.data() + offset + 2);
        if (marker == StartOfScan)
            end = FindEndOfScan(end);
        const QByteArrayView segment = file_.sliced(offset, std::min(end, file_.size()) - offset);
        // These segments contain metadata. There is one exception: decoders need the one by Adobe to find the colors.
        const bool isMetadata = (marker >= App0 && marker <= App15 && marker != Adobe) || marker == Comment;
        if (!isMetadata)
            picture_.addData(segment);
        else if (marker == Exif && segment.sliced(4).startsWith(QByteArrayView("Exif\0\0", 6)))
            ReadExif(segment.sliced(10));
        return end;
    }

    /// The compressed pixels follow the segment StartOfScan. In them, 0xFF is always followed by 0 or by one of the
    /// markers 0xD0 to 0xD7.
    qsizetype FindEndOfScan(qsizetype offset) const {
        for (;; offset += 2) {
            offset = file_.indexOf('\xFF', offset);
            if (offset < 0 || offset + 1 >= file_.size())
                return file_.size();
            const auto next = uchar(file_[offset + 1]);
            if (next != 0 && (next < 0xD0 || next > 0xD7))
                return offset;
        }
    }

    void ReadExif(QByteArrayView bytes) {
        Exiv2::ExifData exif;
        try {
            Exiv2::ExifParser::decode(exif, reinterpret_cast<const Exiv2::byte*>(bytes.data()), size_t(bytes.size()));
        } catch (const Exiv2::Error&) {
            // A file with damaged metadata is compared without them.
            return;
        }
        const auto read = [&](const char* key) {
            const auto tag = exif.findKey(Exiv2::ExifKey(key));
            return tag == exif.end() ? QString() : QString::fromStdString(tag->toString());
        };
        if (const int orientation = read("Exif.Image.Orientation").toInt(); orientation > 0)
            orientation_ = orientation;
        const QString taken = read("Exif.Photo.DateTimeOriginal").trimmed();
        const auto day = QDate::fromString(taken.left(10), QStringLiteral("yyyy:MM:dd"));
        const auto time = QTime::fromString(taken.mid(11), QStringLiteral("HH:mm:ss"));
        if (day.isValid() && time.isValid())
            takenAt_ = DateTime::FromDate(day).AddMilliseconds(time.msecsSinceStartOfDay());
    }

    const QByteArrayView file_;
    QCryptographicHash picture_{QCryptographicHash::Md5};
    int orientation_ = 1;
    std::optional<DateTime> takenAt_;
};

/// Reads the version of a file in parts, as AccessFileAsync requires it. Each part may be read by another thread.
class VersionReader {
public:
    explicit VersionReader(QString path) : path_(std::move(path)) {}

    /// Returns false when the whole file has been read. Throws Exception if that fails.
    bool ReadNextPart();

    /// Returns the result. Call this after ReadNextPart has returned false.
    const FileVersion& Result() const { return version_; }

private:
    const QString path_;
    qint64 offset_ = 0;
    QCryptographicHash hash_{QCryptographicHash::Md5};
    /// The bytes that were read so far. Stays empty for a video, which may be too large for the memory.
    QByteArray photo_;
    FileVersion version_;
};

bool VersionReader::ReadNextPart() {
    // Open the file for each part. If it stayed open, this object's destructor would close it, possibly on the main
    // thread, and that blocks if the drive doesn't respond.
    QFile file(path_);
    if (!file.open(QFile::ReadOnly | QFile::Unbuffered) || !file.seek(offset_))
        throw Exception(file.errorString());
    const QByteArray part = file.read(MaxBytesPerAccess);
    if (file.error() != QFile::NoError)
        throw Exception(file.errorString());
    offset_ += part.size();
    hash_.addData(part);
    if (GetFileKind(path_) == FileKind::Photo)
        photo_ += part;
    if (!part.isEmpty() && !file.atEnd())
        return true;
    version_.Digest = version_.Picture = hash_.result();
    JpegReader(photo_).ReadTo(version_);
    return false;
}

} // namespace

FileVersion FileVersion::Read(const QString& path, const std::stop_token& stop) {
    VersionReader reader(path);
    while (reader.ReadNextPart())
        ThrowIfStopped(stop);
    return reader.Result();
}

Task<FileVersion> FileVersion::ReadAsync(QString path, std::stop_token stop) {
    const auto reader = std::make_shared<VersionReader>(path);
    while (co_await AccessFileAsync(path, [reader] { return reader->ReadNextPart(); }, stop)) {
    }
    co_return reader->Result();
}

} // namespace Velmora
