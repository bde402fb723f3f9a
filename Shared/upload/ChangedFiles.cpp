#include "upload/ChangedFiles.h"

#include "runtime/Util.h"

#include <QDateTime>
#include <QDir>

#include <map>

namespace Velmora {

namespace {

/// The MD5 of files by their path, size and time. A file isn't read again as long as these stay the same.
using Digests = std::map<std::tuple<QString, qint64, QDateTime>, QByteArray>;

bool IsChanged(const QString& path, const QString& copyPath, const QByteArray& addedMD5, Digests& digests) {
    const QFileInfo copy(copyPath);
    // The portal gives only a name, which any file in the working directory may have.
    if (!copy.isFile() || !QDir::isAbsolutePath(path))
        return false;
    const QFileInfo original(path);
    if (!original.isFile() || !original.isReadable())
        return false;
    if (original.size() != copy.size())
        return true;
    // The copy was made when the file was added.
    if (addedMD5.isEmpty() || original.lastModified() <= copy.lastModified())
        return false;
    QByteArray& md5 = digests[{path, original.size(), original.lastModified()}];
    if (md5.isEmpty())
        md5 = Util::CalcMD5FileHash(path);
    return !md5.isEmpty() && md5 != addedMD5;
}

QString ChangedFileOf(const Asset& asset, Digests& digests) {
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
    auto& [gate, known] = drives[drive];
    // A drive that doesn't answer holds one thread, however often the queue changes.
    const auto pass = co_await gate.LockAsync(stop);
    auto [files, read] = co_await OnPool([assets = std::move(assets), digests = known, stop]() mutable {
        std::vector<ChangedFile> changed;
        for (const auto& fields : assets) {
            if (stop.stop_requested())
                break;
            const Asset asset(fields);
            if (const QString name = ChangedFileOf(asset, digests); !name.isEmpty())
                changed.push_back({name, asset.Status()});
        }
        return std::pair(changed, digests);
    });
    known = std::move(read);
    co_return files;
}

} // namespace Velmora
