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

/// A file as it was when the user added it.
struct AddedFile {
    QString path;
    /// The path of the copy that the program made. There may be no copy, or no longer one.
    QString copyPath;
    /// The size and the digest in the catalogue. The size is 0 and the digest empty if they are unknown.
    qint64 size = 0;
    QByteArray md5;
    QDateTime addedAt;
};

bool IsChanged(const AddedFile& added, Digests& digests, const std::stop_token& stop) {
    // The path of an asset that comes from the portal is only a file name. Don't check it: it could match an unrelated
    // file in the working directory.
    if (!QDir::isAbsolutePath(added.path))
        return false;
    const QFileInfo file(added.path), copy(added.copyPath);
    if (!file.isFile() || !file.isReadable())
        return false;
    const bool hasCopy = copy.isFile();
    const qint64 oldSize = hasCopy ? copy.size() : added.size;
    const bool hasNewSize = oldSize > 0 && file.size() != oldSize;
    // The size in the catalogue may be wrong: older versions of the program kept the old size when the user replaced a
    // file. So without a copy, compare the digest, too, if the catalogue has one.
    if (hasNewSize && (hasCopy || added.md5.isEmpty()))
        return true;
    // If a file of the same size is older than the import, it hasn't changed since. Then don't read it, because it may
    // be a large video.
    const QDateTime addedAt = hasCopy ? copy.lastModified() : added.addedAt;
    if (added.md5.isEmpty() || (!hasNewSize && file.lastModified() <= addedAt))
        return false;
    QByteArray& md5 = digests[{added.path, file.size(), file.lastModified()}];
    if (md5.isEmpty())
        md5 = Util::CalcMD5FileHash(added.path, stop);
    return !md5.isEmpty() && md5 != added.md5;
}

std::optional<ChangedFile> FindChangedFile(const Asset& asset, Digests& digests, const std::stop_token& stop) {
    const QDateTime addedAt = asset.AddedAt().ToUtc().ToQDateTime();
    const AddedFile mainFile{asset.FileOrigPath(), asset.LocalCopyFilePath(), asset.FileSize(), asset.FileHash(),
                             addedAt};
    const AddedFile rasterFile{asset.RasterOrigPath(), asset.LocalCopyRasterPath(), asset.RasterFileSize(),
                               asset.RasterHash(), addedAt};
    if (IsChanged(mainFile, digests, stop))
        return ChangedFile{asset.ID(), asset.FileOrigName(), asset.Status()};
    if (IsChanged(rasterFile, digests, stop))
        return ChangedFile{asset.ID(), asset.RasterOrigName(), asset.Status()};
    // The portal already has the files if the reviewers have sent the asset back, and perhaps after an interrupted
    // upload. The upload then doesn't need them here.
    const bool mayBeOnPortal = asset.IsOnKRT() && !asset.ReImported();
    if (asset.Status() != AssetStatus::Queued || mayBeOnPortal || asset.PhysicalUploadFilesFound())
        return {};
    const bool isRasterMissing = QFile::exists(asset.FilePath());
    return ChangedFile{asset.ID(), isRasterMissing ? asset.RasterOrigName() : asset.FileOrRasterOrigName(),
                       asset.Status(), true};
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
        std::vector<ChangedFile> found;
        for (const auto& fields : assets) {
            if (stop.stop_requested())
                break;
            if (const auto file = FindChangedFile(Asset(fields), digests, stop))
                found.push_back(*file);
        }
        return std::pair(found, digests);
    });
    knownDigests = std::move(newDigests);
    co_return files;
}

} // namespace Velmora
