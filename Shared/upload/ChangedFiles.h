#pragma once

#include "catalogue/Asset.h"

#include <stop_token>

namespace Velmora {

/// A file that has changed since the user added it, or that is missing.
struct ChangedFile {
    QUuid AssetID;
    QString Name;
    /// The status of the asset.
    AssetStatus Status{};
    /// True if the upload needs this file, but can't find it.
    bool IsMissing = false;
};

/// Returns the files that have changed since the user added them, such as a drawing that was exported again. The upload
/// wouldn't send the new version: it sends the copy that the program made when the user added the file. Without a copy,
/// the upload fails. Also returns the missing files of assets that wait for their upload. Returns at most one file of
/// each asset.
///
/// All files must be on the same drive. If the drive doesn't respond, the task never finishes, and later calls for this
/// drive wait until their token is stopped. After a stop, the result is incomplete.
Task<std::vector<ChangedFile>>
FindChangedFilesAsync(QByteArray drive, std::vector<std::shared_ptr<const AssetFields>> assets, std::stop_token stop);

} // namespace Velmora
