#pragma once

#include "base/Task.h"
#include "catalogue/AssetFields.h"

#include <stop_token>

namespace Velmora {

class Asset;

/// How a file differs from the one that the user added or chose with "Replace File".
enum class FileChange {
    None,
    /// Only other metadata, such as ratings or keywords.
    Metadata,
    /// Another version of the same photo, drawing or clip: the user has retouched it, exported it again, or restored an
    /// older version.
    Picture,
    /// Another photo or clip, which only has the same name. This happens when the user puts another memory card in,
    /// because cameras use the same file names on each card.
    OtherPhotoOrClip,
    Missing,
};

/// Compares the file at `path` with one of the asset's files: its main file or, if `isRaster` is true, the JPEG file of
/// an illustration. `file` isn't set if the file is missing.
FileChange CompareWithAddedFile(const AssetFields& asset, bool isRaster, const QString& path,
                                const std::optional<FileFingerprint>& file);

/// A file of an asset that differs from the one that the user added, or that is missing.
struct ChangedFile {
    QUuid AssetID;
    /// True for the JPEG file of an illustration.
    bool IsRaster = false;
    FileChange Change{};
    /// The file as it is now. Empty if it is missing.
    FileFingerprint File = {};
    /// True if the program has a copy of the file that the user added.
    bool HasCopy = false;
    /// The digest of the file that the user added. It shows later whether the user has replaced this file since.
    QByteArray AddedDigest = {};
};

/// Compares the user's own files with those that were added, and returns the ones that differ or are missing. If the
/// drive with a file doesn't respond, the file counts as missing. Throws TaskCancelled if the token requests a stop.
///
/// Also stores in the catalogue which files have another version of the picture (AddedFile::SeenPicture). If such a
/// file is missing later, the result is still FileChange::Picture, so that the user doesn't forget the new version. But
/// if neither the agency nor the program has a copy of the added version, the result is FileChange::Missing.
Task<std::vector<ChangedFile>> FindAndStoreChangesAsync(std::vector<std::shared_ptr<const AssetFields>> assets,
                                                        std::stop_token stop);

/// True if the user has to know about the change before the asset is uploaded or submitted: the agency would get an old
/// version of the picture, or the upload can't send the file that was added.
bool MustUserKnow(const Asset& asset, const ChangedFile& file);

} // namespace Velmora
