#pragma once

#include <QStringList>

namespace Velmora {

/// Takes in files that the user dropped on the program, and returns at once: royalty statements, and media files into
/// the active batch. If it doesn't take them all, none of them comes in, and the user is told why.
void HandleDroppedAssets(QStringList paths);

} // namespace Velmora
