#pragma once

#include "grids/SharedList.h"

#include <QHash>
#include <QUuid>

#include <functional>

namespace Velmora {

class Asset;

/// Returns the IDs of the assets that lack a file on this computer, each with the name of this file
/// (AssetTexts::GetLabel). Checks only assets for which `needsFiles` returns true. The thread pool checks the
/// files, because their drive may be slow.
Task<QHash<QUuid, QString>> FindAssetsWithMissingFilesAsync(SharedList<Asset> assets,
                                                            std::function<bool(const Asset&)> needsFiles);

} // namespace Velmora
