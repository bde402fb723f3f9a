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

    /// Returns the marker files that are no longer needed after the next save, and forgets them. They belong to
    /// destroyed objects: their records are in the catalogue by now, or were given up. Call this when a save takes its
    /// snapshot of the catalogue, and delete the marker files when the snapshot is on the disk.
    static QStringList TakeMarkersToDeleteAfterSave();

    /// Deletes the files that earlier runs have marked. If `isStored` returns true for a record, its files are kept: it
    /// was saved just before the program was killed.
    static void DeleteLeftovers(const std::function<bool(const QUuid& owner)>& isStored);

private:
    const QString markerPath_;
};

} // namespace Velmora
