#pragma once

#include "catalogue/Asset.h"

#include <stop_token>

namespace Velmora {

/// A file that has changed since the user added it, and the status of its asset.
struct ChangedFile {
    QString Name;
    AssetStatus Status{};
};

/// Returns the files that have changed since the user added them, such as a drawing that was exported again. The upload
/// would send the old version, which the program copied at that time, so the Upload page shows a warning. Returns at
/// most one file of each asset.
///
/// All files must be on the same drive. If the drive doesn't respond, the task never finishes, and later calls for this
/// drive wait until their token is stopped.
Task<std::vector<ChangedFile>>
FindChangedFilesAsync(QByteArray drive, std::vector<std::shared_ptr<const AssetFields>> assets, std::stop_token stop);

} // namespace Velmora
