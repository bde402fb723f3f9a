#pragma once

#include "store/Records.h"

#include <QByteArrayList>
#include <QString>

#include <vector>

namespace Velmora {

/// Reads a whole file. Throws Exception if that fails.
QByteArray ReadWholeFile(const QString& path);

/// True if the file exists and can be decompressed to its end.
bool IsCompleteRecordFile(const QString& path);

/// True if a newer version of the program has written the file, in a format that code with `ownFormat` can't read.
bool HasNewerFormat(const QString& path, PersistID ownFormat);

/// Replaces the content of a file. If that fails, throws Exception and leaves the old content unchanged.
void WriteFileAtomically(const QString& path, const QByteArray& bytes);

/// Makes sure that new and renamed files in a folder still exist after a power cut.
void FlushFolderToDisk(const QString& folder);

/// The three paths of a file that each save replaces completely. At any moment, even after a power cut, either the
/// current file or the old one is complete.
struct FileReplacement {
    QString newPath;
    QString curPath;
    QString oldPath;
    /// True if the current file is damaged. The next save then doesn't move it to `oldPath`, where a later save would
    /// delete it, but gives it a name of its own.
    bool keepDamaged = false;

    /// Writes a new current file and moves the former one to `oldPath`. If that fails, throws Exception and leaves the
    /// current file unchanged.
    void Write(const QByteArray& bytes) const { WriteAllOrNone({*this}, {bytes}); }

    /// Writes files that belong together. All new files are written before the first one replaces its current file. So
    /// a full disk leaves all current files unchanged.
    static void WriteAllOrNone(const std::vector<FileReplacement>& files, const QByteArrayList& contents);

    /// Repairs the files after the program was killed during WriteAllOrNone. If the first file had already been
    /// replaced, replaces the others, too. Otherwise, deletes the new files. A new file is only used if `isComplete`
    /// returns true for its path.
    static void RecoverInterruptedWrite(const std::vector<FileReplacement>& files,
                                        bool (*isComplete)(const QString& path));
};

} // namespace Velmora
