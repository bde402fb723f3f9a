#pragma once

#include <QStringList>

namespace Velmora {

class Batch;

/// Imports files that the user dropped on the window, and returns immediately. If a folder is among them, nothing is
/// imported. Otherwise, royalty statements are imported, and the other files are added to the active batch if it
/// accepts all of them. An alert explains what was refused.
void HandleDroppedAssets(QStringList paths);

/// Returns true if the active batch accepts all these files. If not, an alert names the first one that it refuses.
bool TestAndReportFileKinds(const Batch& activeBatch, const QStringList& paths);

} // namespace Velmora
