#pragma once

#include "catalogue/Asset.h"

#include <stop_token>

namespace Velmora {

/// A file of an asset that the user has to know about before the upload: it is missing, or there is a newer version.
///
/// A newer version is the same photo, drawing or clip with another picture in it, for example because the user has
/// retouched or exported it again. Other metadata alone make no newer version. Memory cards often contain files with
/// the same names. So a photo that was taken at another time is another photo, and a different clip in a folder of a
/// camera is another clip.
struct ChangedFile {
    QUuid AssetID;
    /// The title and the file name of the asset (UploadStep::GetAssetLabel).
    QString Name;
    /// The status of the asset.
    AssetStatus Status{};
    /// True for the JPEG file of an illustration.
    bool IsRaster = false;
    /// True if the upload needs this file, but can't find it. Another photo or clip may have its name now, usually
    /// because the user has put another memory card in.
    bool IsMissing = false;
    /// The picture in the newer version (FileVersion::Picture). Empty if the old version can't be sent any more,
    /// because the program has no copy of it.
    QByteArray NewPicture = {};
};

/// Returns the newer versions of the assets' files that the user doesn't know of yet, and the missing files that an
/// upload needs. If the drive with a file doesn't respond, the file counts as missing. Throws TaskCancelled if the
/// token requests a stop.
Task<std::vector<ChangedFile>> FindChangedFilesAsync(std::vector<std::shared_ptr<const AssetFields>> assets,
                                                     std::stop_token stop);

/// Records that the user knows of these newer versions and wants to send the old ones. Later calls of
/// FindChangedFilesAsync don't return them any more. They do return versions that are even newer.
void AcceptOldVersions(const std::vector<ChangedFile>& files);

} // namespace Velmora
