#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QString>

#include <future>

namespace Velmora {

// Never access the user's files on the main thread, not even to check whether a file exists. They may be on a drive
// that is asleep or never responds, and the program would freeze. Use these functions instead. Code that runs on the
// pool can access the files itself, but it can't be cancelled while it waits for a drive.

/// Thrown by AccessFileAsync if the folder of the file doesn't respond. The message is the path of the file.
class FolderNotResponding : public Exception {
public:
    using Exception::Exception;
};

/// How many bytes to read at most in one call of AccessFileAsync. A drive that needs more than a minute for them counts
/// as dead, so this is small enough for a slow connection that several uploads share.
constexpr qint64 MaxBytesPerAccess = 1024 * 1024;

namespace Detail {

Task<> AccessFolderAsync(QString path, std::function<void()> access, std::stop_token stop);

} // namespace Detail

/// Runs `work`, which accesses the file at this path or other files in the same folder, and returns its result:
///
///     const bool exists = co_await AccessFileAsync(path, [path] { return QFile::exists(path); }, stop);
///
/// Throws TaskCancelled as soon as the token requests a stop. Throws FolderNotResponding if `work` takes longer than a
/// minute, and from then on at once for each file in this folder, until that `work` has finished. So `work` must be
/// short: read a large file in parts, with a call for each part.
///
/// In each folder, only one access runs at a time. The others wait, and this time doesn't count.
///
/// `work` may still be running when the caller has got an exception. So it must own everything that it uses.
template <typename Work>
auto AccessFileAsync(QString path, Work work, std::stop_token stop) -> Task<std::invoke_result_t<Work>> {
    const auto access = std::make_shared<std::packaged_task<std::invoke_result_t<Work>()>>(std::move(work));
    auto result = access->get_future();
    co_await Detail::AccessFolderAsync(std::move(path), [access] { (*access)(); }, std::move(stop));
    co_return result.get();
}

/// The properties of a file or folder. If nothing exists at the path, all members are false or 0.
struct PathInfo {
    bool Exists = false;
    bool IsFolder = false;
    bool IsReadable = false;
    qint64 Size = 0;
};

/// Returns what is at this path. May block forever, so don't call it on the main thread. A relative path always counts
/// as missing, see CheckPath.
PathInfo GetPathInfo(const QString& path);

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
    static bool Exists(const QString& path) { return GetSize(path).has_value(); }

    /// Returns the size that the file had then. Not set if Exists returns false.
    static std::optional<qint64> GetSize(const QString& path);

    /// Checks the path again. Waits a moment for the result, so that a view can show it immediately if the drive
    /// responds quickly. If another path of the same drive is being checked, returns at once, and checks this path
    /// later. If many paths are waiting, the oldest ones are never checked.
    static Task<> RefreshAsync(QString path);

    /// Raised when the result of GetSize has changed for this path.
    static Event<const QString&> Changed;
};

} // namespace Velmora
