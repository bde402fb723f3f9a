#pragma once

#include "grids/SharedList.h"

namespace Velmora {

/// A file that an export has yet to write. The end of the program waits for all of them.
class PendingExport {
public:
    explicit PendingExport(QString path);
    ~PendingExport();
    Q_DISABLE_COPY_MOVE(PendingExport)

    static const QStringList& Paths();

private:
    const QString path_;
};

/// Writes a text file with a line for each of these records, or for all of their kind, the latest or best ones first.
/// `co_await WriteExportFile<Sale>(path);`
///
/// It never throws. If it returns false, the user has been told what went wrong, and a file that was there before is
/// still the old one. For the kinds that have files, which reviews and the history don't.
template <typename T>
Task<bool> WriteExportFile(QString path, SharedList<T> records = {});

} // namespace Velmora
