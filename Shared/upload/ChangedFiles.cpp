#include "upload/ChangedFiles.h"

#include "runtime/Util.h"

#include <QDateTime>
#include <QDir>

#include <map>

namespace Velmora {

namespace {

/// The MD5 of files by their path, size and time. A file isn't read again as long as these stay the same.
using Digests = std::map<std::tuple<QString, qint64, QDateTime>, QByteArray>;

bool IsChanged(const QString& originalPath, const QString& copyPath, const QByteArray& md5WhenAdded, Digests& digests) {
    const QFileInfo copy(copyPath);
    // The portal gives only a name, which any file in the working directory may have.
    if (!copy.isFile() || !QDir::isAbsolutePath(originalPath))
        return false;
    const QFileInfo original(originalPath);
    if (!original.isFile() || !original.isReadable())
        return false;
    if (original.size() != copy.size())
        return true;
    // The copy was made when the file was added.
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
    // A drive that doesn't answer holds one thread, however often the queue changes.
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
