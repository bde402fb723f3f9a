#pragma once

#include <QUuid>

#include <functional>

namespace Velmora {

/// Marks files in the cache (see Img) whose record isn't in the catalogue yet. Create this object before you write the
/// files, and keep it until the record is in the catalogue.
///
/// The mark is a marker file on the disk, which stays until the record is saved. If the program is killed before that,
/// its next start finds the marker and deletes the files.
class FilesOfUnsavedRecords {
public:
    /// `owner` is the ID of the future record.
    explicit FilesOfUnsavedRecords(const QUuid& owner);
    ~FilesOfUnsavedRecords();
    Q_DISABLE_COPY_MOVE(FilesOfUnsavedRecords)

    /// Returns the marker files whose records are in the catalogue by now, or were given up. Dbs calls this when it
    /// begins to save, and deletes these files when everything is on the disk. Each marker file is returned only once.
    static QStringList TakeMarkersToDeleteAfterSave();

    /// Deletes the files of records that earlier runs of the program never saved, because they were killed. `isStored`
    /// returns true if a record is in the catalogue. The files of such a record are kept.
    static void DeleteLeftovers(const std::function<bool(const QUuid& owner)>& isStored);

private:
    const QString markerPath_;
};

} // namespace Velmora
