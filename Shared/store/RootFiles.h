#pragma once

#include <QByteArray>
#include <QString>

namespace Velmora {

/// Reads a whole file. Throws Exception when it cannot.
QByteArray ReadFileWhole(const QString& path);

/// The three places of a file that is written whole each time: at every moment, a power cut included, the current one
/// or the former one is complete.
struct FileReplacement {
    QString newPath;
    QString curPath;
    QString oldPath;

    /// Puts new contents in the current file's place; the former ones go to the old path. With `keepCurrent` they go to
    /// a name of their own instead and stay there for good. Throws Exception when it cannot; the current file is as it
    /// was then.
    void Write(const QByteArray& bytes, bool keepCurrent = false) const;
};

} // namespace Velmora
