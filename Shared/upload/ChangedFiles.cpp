#include "upload/ChangedFiles.h"

#include "runtime/Util.h"

#include <QDateTime>
#include <QDir>

#include <map>

namespace Velmora {

namespace {

/// A cache of MD5 digests, by the path, size and modification time of the file. If none of these has changed, the file
/// isn't read again.
using Digests = std::map<std::tuple<QString, qint64, QDateTime>, QByteArray>;

bool IsChanged(const QString& originalPath, const QString& copyPath, const QByteArray& md5WhenAdded, Digests& digests) {
    const QFileInfo copy(copyPath);
    // The path of an asset that comes from the portal is only a file name. Don't check it: it could match an unrelated
    // file in the working directory.
    if (!copy.isFile() || !QDir::isAbsolutePath(originalPath))
        return false;
    const QFileInfo original(originalPath);
    if (!original.isFile() || !original.isReadable())
        return false;
    if (original.size() != copy.size())
        return true;
    // The program made the copy when the user added the file. If the original is older than that, it hasn't changed
    // since.
    if (md5WhenAdded.isEmpty() || original.lastModified() <= copy.lastModified())
        return false;
    QByteArray& md5 = digests[{originalPath, original.size(), original.lastModified()}];
    if (md5.isEmpty())
        md5 = Util::CalcMD5FileHash(originalPath);
    return !md5.isEmpty() && md5 != md5WhenAdded;
}

QString FindChangedFile(const Asset& asset, Digests& digests) {
    if (IsChanged(asset.FileOrigPath(), asset.LocalCopyFilePath(), asset.FileHash(), digests))
        return asset.FileOrigName();
    if (IsChanged(asset.RasterOrigPath(), asset.LocalCopyRasterPath(), asset.RasterHash(), digests))
        return asset.RasterOrigName();
    return {};
}

} // namespace

Task<std::vector<ChangedFile>>
FindChangedFilesAsync(QByteArray drive, std::vector<std::shared_ptr<const AssetFields>> assets, std::stop_token stop) {
    static std::map<QByteArray, std::pair<AsyncMutex, Digests>> drives;
    auto& [mutex, knownDigests] = drives[drive];
    // Run only one check at a time for each drive. If the drive doesn't respond, only one thread is blocked, however
    // often the upload queue changes.
    const auto lock = co_await mutex.LockAsync(stop);
    auto [files, newDigests] = co_await OnPool([assets = std::move(assets), digests = knownDigests, stop]() mutable {
        std::vector<ChangedFile> changed;
        for (const auto& fields : assets) {
            if (stop.stop_requested())
                break;
            const Asset asset(fields);
            if (const QString name = FindChangedFile(asset, digests); !name.isEmpty())
                changed.push_back({name, asset.Status()});
        }
        return std::pair(changed, digests);
    });
    knownDigests = std::move(newDigests);
    co_return files;
}

} // namespace Velmora
