#include "media/FileFingerprint.h"

#include "base/PathCheck.h"
#include "media/FileKind.h"

#include <QCryptographicHash>
#include <QFile>
#include <QtEndian>

#include <array>
#include <exiv2/exiv2.hpp>

namespace Velmora {

namespace {

/// The size of an MD5 digest.
constexpr qsizetype DigestSize = 16;

/// Reads a JPEG file, which consists of segments. Each begins with 0xFF and a byte with its type.
class JpegReader {
public:
    explicit JpegReader(QByteArrayView file) : file_(file) {}

    /// Stores the picture's digest and date. Changes nothing if this isn't a JPEG file.
    void ReadTo(FileFingerprint& result) {
        if (!file_.startsWith("\xFF\xD8"))
            return;
        for (qsizetype offset = 2; offset >= 0;)
            offset = ReadSegment(offset);
        picture_.addData(QByteArray::number(orientation_));
        result.PictureDigest = picture_.result();
        result.TakenAt = takenAt_;
    }

private:
    enum Marker : uchar {
        FirstRestart = 0xD0,
        LastRestart = 0xD7,
        EndOfImage = 0xD9,
        StartOfScan = 0xDA,
        App0 = 0xE0,
        Exif = 0xE1,
        Icc = 0xE2,
        Adobe = 0xEE,
        App15 = 0xEF,
        Comment = 0xFE
    };

    /// Reads the next segment. Returns the offset behind it, or -1 at the end of the picture, where cameras may append
    /// previews.
    qsizetype ReadSegment(qsizetype offset) {
        offset = FindMarker(offset);
        if (offset < 0 || offset + 4 > file_.size())
            return -1;
        const auto marker = uchar(file_[offset + 1]);
        if (marker == EndOfImage)
            return -1;
        // The length includes its own two bytes.
        const auto length = std::max<quint16>(qFromBigEndian<quint16>(file_.data() + offset + 2), 2);
        qsizetype end = offset + 2 + length;
        if (marker == StartOfScan)
            end = FindMarker(end);
        if (end < 0 || end > file_.size())
            end = file_.size();
        const QByteArrayView segment = file_.sliced(offset, end - offset), content = segment.sliced(4);
        constexpr qsizetype IccHeaderSize = 14;
        // Most of these segments contain metadata. But decoders need the one by Adobe to find the colors.
        if (marker < App0 || marker == Adobe || (marker > App15 && marker != Comment))
            picture_.addData(segment);
        else if (marker == Icc && content.startsWith("ICC_PROFILE"))
            // Programs divide a long color profile differently. So leave out the header, which counts the parts.
            picture_.addData(content.sliced(std::min(IccHeaderSize, content.size())));
        else if (marker == Exif && content.startsWith(QByteArrayView("Exif\0\0", 6)))
            ReadExif(content.sliced(6));
        return end;
    }

    /// Returns the offset of the next marker, or -1 if there is none. Like decoders, skips stray bytes between
    /// segments. In the compressed pixels, 0xFF is always followed by 0 or by a restart marker, which doesn't end them.
    qsizetype FindMarker(qsizetype offset) const {
        for (; offset >= 0 && offset + 1 < file_.size(); ++offset) {
            offset = file_.indexOf('\xFF', offset);
            if (offset < 0 || offset + 1 >= file_.size())
                break;
            // A marker may begin with more than one 0xFF.
            const auto next = uchar(file_[offset + 1]);
            if (next != 0 && next != 0xFF && (next < FirstRestart || next > LastRestart))
                return offset;
        }
        return -1;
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

/// Digests what a viewer shows of a clip, and finds the time at which it was recorded. MP4 and MOV files consist of
/// boxes, which begin with their size and their type. A box "mdat" contains the pictures and the sound. The box "moov"
/// contains a box "trak" for each track. In there, "tkhd" says how a player turns the track, and "elst" which parts of
/// the track it plays. The box "mvhd", also in "moov", contains the time.
class ClipReader {
public:
    void AddData(QByteArrayView bytes) { ReadBoxes(bytes, 0); }

    /// Returns an empty array if there is no media data, for example because the file has another format.
    QByteArray GetDigest() const { return hasMediaData_ ? mediaData_.result() + tracks_.result() : QByteArray(); }

    std::optional<DateTime> GetTimeRecorded() const {
        if (movieHeader_.size() < MovieHeaderSize)
            return {};
        // In version 1 of the box, the time has eight bytes. The first four of them are 0 until the year 2040.
        const int offset = movieHeader_.front() == 1 ? 8 : 4;
        const auto secondsSince1904 = qFromBigEndian<quint32>(movieHeader_.data() + offset);
        return secondsSince1904 ? std::optional(DateTime::FromDate({1904, 1, 1}).AddSeconds(secondsSince1904))
                                : std::nullopt;
    }

private:
    /// How many bytes of the box "mvhd" are needed: four for its version and flags, and up to eight for the time.
    static constexpr qsizetype MovieHeaderSize = 12;

    /// The boxes that contain other boxes with data of a track: "moov" contains "trak", and "trak" contains "edts".
    static constexpr std::array<QByteArrayView, 3> Containers{"moov", "trak", "edts"};

    /// A box that the program hasn't read to its end yet.
    struct Box {
        QByteArray header;
        QByteArray type;
        quint64 bytesLeft = 0;
    };

    /// Reads the next bytes of the file, or of a box that contains other boxes. `level` is the number of boxes around
    /// these bytes.
    void ReadBoxes(QByteArrayView bytes, size_t level) {
        Box& box = boxes_[level];
        while (!bytes.isEmpty()) {
            if (box.bytesLeft == 0) {
                box.header += bytes.front();
                bytes = bytes.sliced(1);
                StartBoxIfHeaderIsComplete(level);
                continue;
            }
            const auto size = qsizetype(std::min(box.bytesLeft, quint64(bytes.size())));
            ReadContent(bytes.first(size), level);
            box.bytesLeft -= quint64(size);
            bytes = bytes.sliced(size);
        }
    }

    void StartBoxIfHeaderIsComplete(size_t level) {
        Box& box = boxes_[level];
        // The size has four bytes, and the type another four. If the size is 1, the real one follows in eight more
        // bytes.
        constexpr qsizetype ShortHeader = 8, LongHeader = 16;
        if (box.header.size() < ShortHeader)
            return;
        quint64 boxSize = qFromBigEndian<quint32>(box.header.data());
        if (boxSize == 1) {
            if (box.header.size() < LongHeader)
                return;
            boxSize = qFromBigEndian<quint64>(box.header.data() + ShortHeader);
        }
        box.type = box.header.sliced(4, 4);
        // The last box may have the size 0, and then reaches to the end of the file.
        const auto headerSize = quint64(box.header.size());
        box.bytesLeft = boxSize < headerSize ? std::numeric_limits<quint64>::max() : boxSize - headerSize;
        box.header.clear();
        // If the previous box on this level was damaged, an incomplete inner box may be left over from it. Discard
        // that.
        if (level < Containers.size())
            boxes_[level + 1] = {};
    }

    /// Reads the next bytes of the current box.
    void ReadContent(QByteArrayView bytes, size_t level) {
        const Box& box = boxes_[level];
        if (level < Containers.size() && box.type == Containers[level]) {
            ReadBoxes(bytes, level + 1);
        } else if (box.type == "mdat") {
            mediaData_.addData(bytes);
            hasMediaData_ = true;
        } else if (box.type == "mvhd") {
            movieHeader_ += bytes.first(std::min(bytes.size(), MovieHeaderSize - movieHeader_.size()));
        } else if (box.type == "elst") {
            tracks_.addData(bytes);
        } else if (box.type == "tkhd") {
            // At its end, the box has a matrix, the width and the height. Skip the bytes before, which contain dates.
            constexpr quint64 UsedSize = 44;
            const quint64 skipped = box.bytesLeft - std::min(box.bytesLeft, UsedSize);
            tracks_.addData(bytes.sliced(qsizetype(std::min(skipped, quint64(bytes.size())))));
        }
    }

    /// The current box of the file, the one in this box, and so on.
    std::array<Box, Containers.size() + 1> boxes_;
    /// The first bytes of the box "mvhd".
    QByteArray movieHeader_;
    bool hasMediaData_ = false;
    QCryptographicHash mediaData_{QCryptographicHash::Md5};
    QCryptographicHash tracks_{QCryptographicHash::Md5};
};

/// Reads the fingerprint of a file in parts, as AccessFileAsync requires it. Each part may be read by another thread.
class FingerprintReader {
public:
    explicit FingerprintReader(QString path) : path_(std::move(path)) {}

    /// Returns false when the whole file has been read. Throws Exception if that fails.
    bool ReadNextPart();

    /// Returns the result. Call this after ReadNextPart has returned false.
    const FileFingerprint& Result() const { return result_; }

private:
    const QString path_;
    QCryptographicHash digest_{QCryptographicHash::Md5};
    ClipReader clip_;
    /// The bytes that were read so far. Stays empty for a video, which may be too large for the memory.
    QByteArray photo_;
    FileFingerprint result_;
};

bool FingerprintReader::ReadNextPart() {
    // Open the file for each part. If it stayed open, this object's destructor would close it, possibly on the main
    // thread, and that blocks if the drive doesn't respond.
    QFile file(path_);
    if (!file.open(QFile::ReadOnly | QFile::Unbuffered) || !file.seek(result_.Size))
        throw Exception(file.errorString());
    // Get the time before the first byte. If another program changes the file meanwhile, the time differs later.
    if (result_.Size == 0) {
        constexpr qint64 MaxMsBetweenTicks = 2'000;
        const DateTime modifiedAt = FileFingerprint::GetModificationTime(file);
        const DateTime now = DateTime::FromQDateTime(QDateTime::currentDateTimeUtc());
        // If the clock of a camera was fast, the time is in the future. That is fine, too.
        if (std::abs(now.MillisecondsSince(modifiedAt)) > MaxMsBetweenTicks)
            result_.ModifiedAt = modifiedAt;
    }
    const QByteArray part = file.read(MaxBytesPerAccess);
    if (file.error() != QFile::NoError)
        throw Exception(file.errorString());
    result_.Size += part.size();
    digest_.addData(part);
    const FileKind kind = GetFileKind(path_);
    if (kind == FileKind::Photo)
        photo_ += part;
    else if (kind == FileKind::Video)
        clip_.AddData(part);
    if (!part.isEmpty() && !file.atEnd())
        return true;
    result_.Digest = digest_.result();
    result_.PictureDigest = clip_.GetDigest();
    result_.TakenAt = clip_.GetTimeRecorded();
    JpegReader(photo_).ReadTo(result_);
    if (result_.PictureDigest.isEmpty())
        result_.PictureDigest = result_.Digest;
    return false;
}

} // namespace

DateTime FileFingerprint::GetModificationTime(const QFileDevice& file) {
    return DateTime::FromQDateTime(file.fileTime(QFile::FileModificationTime).toUTC());
}

bool FileFingerprint::DiffersAtMostInMetadata(const FileFingerprint& added) const {
    const bool lacksTracks = added.PictureDigest.size() == DigestSize;
    return HasSameMediaData(added) && (lacksTracks || PictureDigest == added.PictureDigest);
}

bool FileFingerprint::HasSameMediaData(const FileFingerprint& added) const {
    return PictureDigest.left(DigestSize) == added.PictureDigest.left(DigestSize);
}

FileFingerprint FileFingerprint::Read(const QString& path, const std::stop_token& stop) {
    FingerprintReader reader(path);
    while (reader.ReadNextPart())
        ThrowIfStopped(stop);
    return reader.Result();
}

Task<FileFingerprint> FileFingerprint::ReadAsync(QString path, std::stop_token stop) {
    const auto reader = std::make_shared<FingerprintReader>(path);
    while (co_await AccessFileAsync(path, [reader] { return reader->ReadNextPart(); }, stop)) {
    }
    co_return reader->Result();
}

} // namespace Velmora
