#pragma once

#include "base/Task.h"

#include <QSet>
#include <QUuid>

namespace Velmora {

inline constexpr int FewAssets = 500;

/// Deletes assets with their pictures, and takes them out of their reviews. A few are gone when the call returns; more
/// go in turns. Those that are gone already do no harm.
Task<> DeleteAssets(QSet<QUuid> ids);

} // namespace Velmora
