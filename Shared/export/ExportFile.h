#pragma once

#include "grids/Selected.h"

namespace Velmora {

/// Exports pass it one after another, and the end of the program waits for them.
Gate& ExportGate();

/// The file that is being written. Empty when there is none.
const QString& ExportedFile();

/// Writes a text file with a line for each of these records, or for all of their kind, the latest or best ones first.
/// `co_await WriteExportFile<Sale>(path);`
///
/// It never throws: the user is told what went wrong, and a file that was there before is still the old one. For the
/// kinds that have files, which reviews and the history don't.
template <typename T>
Task<> WriteExportFile(QString path, Selected<T> records = {});

} // namespace Velmora
