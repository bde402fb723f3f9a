#pragma once

#include "grids/SharedList.h"

namespace Velmora {

/// Registers a file that an export still has to write. Before the program quits, it waits until all these files are
/// written.
class PendingExport {
public:
    explicit PendingExport(QString path);
    ~PendingExport();
    Q_DISABLE_COPY_MOVE(PendingExport)

    static const QStringList& GetPathsOfUnfinishedFiles();

private:
    const QString path_;
};

/// Writes a text file with one line for each of these records. Without `records`, writes all records of this kind:
/// `co_await WriteExportFile<Sale>(path);`
///
/// Never throws an exception. If the export fails, this function tells the user why and returns false. A file that
/// already had this name is then unchanged. Reviews and the history can't be exported to files.
template <typename T>
Task<bool> WriteExportFile(QString path, SharedList<T> records = {});

} // namespace Velmora
