#pragma once

#include <QUuid>

#include <functional>

namespace Velmora {

/// Lives while files are made in the cache of pictures for a record that the catalogue doesn't have yet. A mark on the
/// disk, which stays until that record is saved, has the next start delete them if the program was killed before.
class UnownedFiles {
public:
    explicit UnownedFiles(const QUuid& owner);
    ~UnownedFiles();
    Q_DISABLE_COPY_MOVE(UnownedFiles)

    /// The marks of those that have come to their end. They go to the save that has the records as they are now, which
    /// deletes them once it is done.
    static QStringList TakeEnded();

    /// Deletes what earlier runs have left, but nothing whose owner was saved in the last moment.
    static void DeleteLeft(const std::function<bool(const QUuid& owner)>& isStored);

private:
    const QString mark_;
};

} // namespace Velmora
