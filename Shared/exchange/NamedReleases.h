#pragma once

#include "base/Task.h"

#include <QStringList>

#include <memory>

namespace Velmora {

class Asset;
class CSV_MetadataGroup;

/// Adds releases to a new asset. `names` contains their names from a row of a metadata sheet, separated by commas.
/// Returns messages to the user about the releases that couldn't be added.
///
/// Users who have a folder for each model may have a file "release.pdf" in each of them. So a release from the folder
/// of the asset's file is preferred. A release from another folder is only used if its name is unambiguous.
Task<QStringList> AddNamedReleases(std::shared_ptr<Asset> asset, QString names, const CSV_MetadataGroup* sheets);

} // namespace Velmora
