#pragma once

#include "base/Task.h"

#include <QSet>
#include <QUuid>

namespace Velmora {

inline constexpr int MaxAssetsWithoutYield = 500;

/// Deletes assets like Asset::Delete, but searches the reviews only once for all of them. More than
/// MaxAssetsWithoutYield assets are deleted in time slices, so that the main thread can handle input in between. An
/// asset that is being uploaded is only marked as deleted.
Task<> DeleteAssets(QSet<QUuid> ids);

} // namespace Velmora
