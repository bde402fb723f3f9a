#pragma once

#include "base/Task.h"

#include <QSet>
#include <QUuid>

namespace Velmora {

inline constexpr int MaxAssetsWithoutYield = 500;

/// Asset::Delete for any number: each review is looked at only once. A few are gone when the call returns; more go in
/// turns. One that is being uploaded is only marked.
Task<> DeleteAssets(QSet<QUuid> ids);

} // namespace Velmora
