#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QString>

namespace Velmora {

// Never access the user's files on the main thread, not even to check whether a file exists. They may be on a drive
// that is asleep or never responds, and the program would freeze. Use these functions instead. Code that runs on the
// pool can access the files itself.

/// The properties of a file or folder. If nothing exists at the path, all members are false or 0.
struct PathInfo {
    bool Exists = false;
    bool IsFolder = false;
    bool IsReadable = false;
    qint64 Size = 0;
};

/// Returns what is at this path. Waits until the drive responds, or until the timeout if there is one. After a timeout,
/// the result is the same as for a missing file.
///
/// A relative path always counts as missing. For some assets, the agency's portal provides only the file's name. A file
/// with this name in the working directory would be a different one.
Task<PathInfo> CheckPath(QString path, std::optional<qint64> timeoutMs = {});

/// Returns the folder where the path's drive is mounted. It comes from the system's table of mounted drives, so a drive
/// that doesn't respond can't block the call.
QByteArray FindMountPoint(const QString& path);

/// Remembers which paths exist. Views use this class for details such as a link to a file: they show the last known
/// state at once, and call RefreshAsync to update it. On each drive, only one path is checked at a time.
class CachedPathCheck {
public:
    /// True if there was a file or folder at this path when it was last checked. False if it has never been checked.
    static bool Exists(const QString& path);

    /// Checks the path again. Waits a moment for the result, so that a view can show it immediately if the drive
    /// responds quickly. If another path of the same drive is being checked, returns at once, and checks this path
    /// later. If many paths are waiting, the oldest ones are never checked.
    static Task<> RefreshAsync(QString path);

    /// Raised when the result of Exists has changed for this path.
    static Event<const QString&> Changed;
};

} // namespace Velmora
