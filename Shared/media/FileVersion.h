#pragma once

#include "base/DateTime.h"

#include <QCryptographicHash>
#include <QString>

#include <optional>
#include <stop_token>

namespace Velmora {

/// The facts that tell whether a file contains another picture than an earlier one at the same path.
struct FileVersion {
    /// The MD5 digest of the whole file.
    QByteArray Digest;
    /// The digest of what a viewer shows. Programs that write keywords, ratings or other metadata into a JPEG file
    /// change `Digest`, but not this one. For files of other formats, both are the same.
    QByteArray Picture;
    /// When a photo was taken, in the local time of that place. Empty if the Exif metadata don't say it.
    std::optional<DateTime> TakenAt = {};

    /// Reads the whole file. Throws Exception if that fails, and TaskCancelled if `stop` is requested.
    static FileVersion Read(const QString& path, const std::stop_token& stop = {});
};

/// Reads the version of a file in parts, as AccessFileAsync requires it. Each part may be read by another thread.
class FileVersionReader {
public:
    explicit FileVersionReader(QString path) : path_(std::move(path)) {}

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

} // namespace Velmora
