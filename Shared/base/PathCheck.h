#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QString>

namespace Velmora {

// The user's own files may lie on a drive that sleeps, thinks or never answers. So the main thread never looks at one,
// not even whether it exists: it asks here. Work that reads a file anyway looks at it itself, on the pool.

struct PathInfo {
    bool Exists = false;
    bool IsFolder = false;
    bool IsReadable = false;
    qint64 Size = 0;
};

/// For a step that needs the answer, however long the drive takes. With a limit in milliseconds there is nothing on a
/// drive that takes longer. Nor is there ever anything at a path that is only a name: the portal tells no more of some
/// files, and one in the working directory may have the same.
Task<PathInfo> CheckPath(QString path, std::optional<qint64> timeoutMs = {});

/// Where the path's drive is mounted. The system's table tells that without asking the drive.
QByteArray FindMountPoint(const QString& path);

/// For what only decorates a view, such as a link or a slider: it shows what a drive has told, and asks again. Of each
/// drive one thing is asked at a time.
class CachedPathCheck {
public:
    /// Whether something was there when the path was last looked at. Before that, nothing is.
    static bool Exists(const QString& path);

    /// Looks again. It waits a moment for the answer, so that a view shows it at once if the drive is awake.
    static Task<> RefreshAsync(QString path);

    /// Now Exists says otherwise of this path.
    static Event<const QString&> Changed;
};

} // namespace Velmora
