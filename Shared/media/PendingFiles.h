#pragma once

#include <QUuid>

#include <functional>

namespace Velmora {

/// Lives while files are made in the cache of pictures for a record that the catalogue doesn't have yet. A mark on the
/// disk, which stays until that record is saved, has the next start delete them if the program was killed before.
class PendingFiles {
public:
    explicit PendingFiles(const QUuid& owner);
    ~PendingFiles();
    Q_DISABLE_COPY_MOVE(PendingFiles)

    /// The marks of those that have come to their end. They go to the save that has the records as they are now, which
    /// deletes them once it is done.
    static QStringList TakeFinishedMarkers();

    /// Deletes what earlier runs have left, but nothing whose owner was saved in the last moment.
    static void DeleteLeftovers(const std::function<bool(const QUuid& owner)>& isStored);

private:
    const QString markerPath_;
};

} // namespace Velmora
