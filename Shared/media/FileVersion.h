#pragma once

#include "base/DateTime.h"
#include "base/Task.h"

#include <QByteArray>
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

    /// Does the same for a file on a drive that may not respond, and then throws like AccessFileAsync. Reads the file
    /// in parts, so that a slow drive doesn't look as if it didn't respond.
    static Task<FileVersion> ReadAsync(QString path, std::stop_token stop);
};

} // namespace Velmora
