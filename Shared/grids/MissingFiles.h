#pragma once

#include "grids/SharedList.h"

#include <QSet>
#include <QUuid>

#include <functional>

namespace Velmora {

class Asset;

/// Returns the IDs of the assets that lack a file on this computer. Checks only assets for which `needsFiles` returns
/// true. The thread pool checks the files, because their drive may be slow.
Task<QSet<QUuid>> FindAssetsWithMissingFilesAsync(SharedList<Asset> assets,
                                                  std::function<bool(const Asset&)> needsFiles);

} // namespace Velmora
