#pragma once

#include "catalogue/Asset.h"

#include <stop_token>

namespace Velmora {

struct ChangedFile {
    QString Name;
    AssetStatus Status{};
};

/// Returns the files that were changed after they had been added, such as a drawing that was exported again, with the
/// status of their assets. The upload sends the copies that were made then. Each asset gives one file at most.
///
/// The originals of these assets lie on one drive. If it doesn't answer, the task never ends, and later ones for this
/// drive wait behind it until their token stops them.
Task<std::vector<ChangedFile>>
FindChangedFilesAsync(QByteArray drive, std::vector<std::shared_ptr<const AssetFields>> assets, std::stop_token stop);

} // namespace Velmora
