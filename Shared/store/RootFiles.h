#pragma once

#include "store/Records.h"

#include <QByteArrayList>
#include <QString>

#include <vector>

namespace Velmora {

/// Reads a whole file. Throws Exception when it cannot.
QByteArray ReadWholeFile(const QString& path);

/// Whether it can be read to its end. False for one that is not there.
bool IsCompleteRecordFile(const QString& path);

/// Whether a newer version of the program, which knows a higher format than our own, has written it.
bool HasNewerFormat(const QString& path, PersistID ownFormat);

/// Puts all of the bytes in the place of what the file held, or throws Exception and leaves that as it was.
void WriteFileAtomically(const QString& path, const QByteArray& bytes);

/// Makes files that were written or renamed in a folder last through a power cut.
void FlushFolderToDisk(const QString& folder);

/// The three places of a file that is written whole each time: at every moment, a power cut included, the current one
/// or the former one is complete.
struct FileReplacement {
    QString newPath;
    QString curPath;
    QString oldPath;
    /// The current file is damaged: it gets a name of its own in place of the old path, and stays there for good.
    bool keepDamaged = false;

    /// Puts new contents in the current file's place; the former ones go to the old path. Throws Exception when it
    /// cannot; the current file is as it was then.
    void Write(const QByteArray& bytes) const { WriteAllOrNone({*this}, {bytes}); }

    /// Writes files that belong together. All are written before the first takes its place, so a full disk
    /// leaves all as they were.
    static void WriteAllOrNone(const std::vector<FileReplacement>& files, const QByteArrayList& contents);

    /// Clears up behind a WriteAllOrNone that the program did not live through. If the first file has taken its place,
    /// the others follow it; else none does.
    static void RecoverInterruptedWrite(const std::vector<FileReplacement>& files,
                                        bool (*isComplete)(const QString& path));
};

} // namespace Velmora
