#pragma once

#include "base/DateTime.h"
#include "base/Task.h"

#include <QByteArray>
#include <QFileDevice>
#include <QString>

#include <optional>
#include <stop_token>

namespace Velmora {

/// What the program remembers of a file. It shows later whether the file at the same path has changed, and how.
struct FileFingerprint {
    /// The MD5 digest of the whole file.
    QByteArray Digest;
    qint64 Size = 0;
    /// The MD5 digest of what a viewer shows. Keywords, ratings and other metadata in a JPEG file or a clip don't
    /// change it. For files of other formats, this is the same as `Digest`.
    ///
    /// For a clip, these are two digests, one after the other. The first one is that of the media data: the pictures
    /// and the sound. The second one shows how a player turns and cuts them. It is missing if an earlier version of the
    /// program has added the clip.
    QByteArray PictureDigest = {};
    /// When a photo was taken, in the local time of that place, or when a clip was recorded, in UTC. Empty if the
    /// metadata don't say it. But if a clip without a time replaces another one, it gets the time of that clip.
    std::optional<DateTime> TakenAt = {};
    /// When the file was last changed, in UTC. Empty if this was just before the file was read: another change in the
    /// same moment would leave the same time.
    std::optional<DateTime> ModifiedAt = {};

    bool operator==(const FileFingerprint&) const = default;

    /// True if this file shows the same picture or clip as the one that the user added. If the catalogue has only the
    /// first digest of a clip, compares only this one.
    bool DiffersAtMostInMetadata(const FileFingerprint& added) const;

    /// True if this clip has the same media data as the one that the user added. This is also true if players now have
    /// to rotate the clip, or to play another part of it.
    bool HasSameMediaData(const FileFingerprint& added) const;

    /// Reads the whole file. Throws Exception if that fails, and TaskCancelled if `stop` is requested.
    static FileFingerprint Read(const QString& path, const std::stop_token& stop = {});

    /// Does the same for a file on a drive that may not respond. If the drive doesn't, throws like AccessFileAsync.
    /// Reads the file in parts, so that a slow drive isn't taken for one that doesn't respond.
    static Task<FileFingerprint> ReadAsync(QString path, std::stop_token stop);

    /// Returns when the file was last changed, in UTC.
    static DateTime GetModificationTime(const QFileDevice& file);
};

} // namespace Velmora
