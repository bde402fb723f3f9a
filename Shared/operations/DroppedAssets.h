#pragma once

#include <QStringList>

namespace Velmora {

/// Takes in files that the user dropped on the program: into the active batch, if it takes them all. Says why not, and
/// returns at once otherwise.
void HandleDroppedAssets(const QStringList& paths);

} // namespace Velmora
