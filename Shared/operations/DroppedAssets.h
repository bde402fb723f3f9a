#pragma once

#include <QStringList>

namespace Velmora {

class Batch;

/// Takes in files that the user dropped on the program, and returns at once: royalty statements, and media files into
/// the active batch. If it doesn't take them all, none of them comes in, and the user is told why.
void HandleDroppedAssets(QStringList paths);

/// Returns whether the active batch accepts files of these kinds. If it doesn't accept all of them, an alert says so.
bool TestAndReportFileKinds(const Batch& activeBatch, const QStringList& paths);

} // namespace Velmora
