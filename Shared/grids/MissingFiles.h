#pragma once

#include "grids/SharedList.h"

#include <QSet>
#include <QUuid>

#include <functional>

namespace Velmora {

class Asset;

/// Returns the assets that need their files and of which a file is not on this computer. Their drive may be slow, so
/// the pool looks for the files.
Task<QSet<QUuid>> FindMissingFilesAsync(SharedList<Asset> assets, std::function<bool(const Asset&)> needsFiles);

} // namespace Velmora
