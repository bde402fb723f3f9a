#pragma once

#include "base/Task.h"

#include <QStringList>

#include <memory>

namespace Velmora {

class Asset;
class CSV_MetadataGroup;

/// Gives a new asset the releases that one of the metadata files names for it, with commas between them. Returns what
/// to tell the user of those that it doesn't get.
///
/// Who keeps a folder for each model has a "release.pdf" in each. So the one that lies beside the asset's file is
/// meant, and one from elsewhere only when there is no choice.
Task<QStringList> AddNamedReleases(std::shared_ptr<Asset> asset, QString names, const CSV_MetadataGroup* sheets);

} // namespace Velmora
