#include "upload/ChangedFiles.h"

#include "base/PathCheck.h"
#include "catalogue/Assets.h"
#include "media/FileVersion.h"
#include "runtime/Dbs.h"
#include "upload/UploadStep.h"

#include <QDir>
#include <QRegularExpression>

#include <map>

namespace Velmora {

namespace {

/// A file as it was when the user added it.
struct AddedFile {
    std::shared_ptr<const AssetFields> asset;
    bool isRaster = false;
    QString path;
    /// The size of the program's copy or, if there is none, the one in the catalogue. 0 if it is unknown.
    qint64 size = 0;
    /// The digests in the catalogue. Empty if they are unknown.
    QByteArray digest;
    QByteArray knownPicture;
    /// The time of the copy that the program made. There may be no copy, or no longer one.
    std::optional<QDateTime> copyModifiedAt = {};
};

/// The current state of such a file.
struct FileState {
    bool exists = false;
    qint64 size = 0;
    QDateTime modifiedAt;
};

/// Returns the assets' files, grouped by their folders.
std::map<QString, std::vector<AddedFile>> GroupByFolder(const std::vector<std::shared_ptr<const AssetFields>>& assets) {
    std::map<QString, std::vector<AddedFile>> folders;
    const auto add = [&](AddedFile file, const QString& copyPath) {
        if (const QFileInfo copy(copyPath); copy.isFile()) {
            file.size = copy.size();
            file.copyModifiedAt = copy.lastModified();
        }
        folders[QFileInfo(file.path).path()].push_back(std::move(file));
    };
    for (const auto& fields : assets) {
        const Asset asset(fields);
        const bool hasRaster = !asset.RasterOrigPath().isEmpty();
        // If the asset has no path at all, add the empty one. It counts as a missing file.
        if (!asset.FileOrigPath().isEmpty() || !hasRaster)
            add({fields, false, asset.FileOrigPath(), asset.FileSize(), asset.FileHash(), asset.KnownPicture()},
                asset.LocalCopyFilePath());
        if (hasRaster)
            add({fields, true, asset.RasterOrigPath(), asset.RasterFileSize(), asset.RasterHash(),
                 asset.KnownRasterPicture()},
                asset.LocalCopyRasterPath());
    }
    return folders;
}

FileState GetState(const QString& path) {
    // The path of an asset that comes from the portal is only a file name. Don't check it: it could match an unrelated
    // file in the working directory.
    const QFileInfo file(path);
    if (!QDir::isAbsolutePath(path) || !file.isFile() || !file.isReadable())
        return {};
    return {true, file.size(), file.lastModified()};
}

/// True if the size or the time of the file allows that its content has changed. Otherwise it needn't be read.
bool MayHaveChanged(const AddedFile& added, const FileState& state) {
    if (added.size > 0 && state.size != added.size)
        return true;
    // The catalogue of an older version may lack the digests. Then only the size can show a change.
    if (added.digest.isEmpty() && added.knownPicture.isEmpty())
        return false;
    // A copy has the time of its original. Without a copy, a file that is older than the import hasn't changed since.
    return added.copyModifiedAt ? state.modifiedAt != added.copyModifiedAt
                                : state.modifiedAt > added.asset->AddedAt.ToUtc().ToQDateTime();
}

/// Reads the version of a file. If the file hasn't changed since an earlier call, returns the earlier result.
Task<FileVersion> ReadVersionAsync(QString path, FileState state, std::stop_token stop) {
    struct KnownVersion {
        qint64 size;
        QDateTime modifiedAt;
        FileVersion version;
    };

    static QHash<QString, KnownVersion> versions;
    if (const auto known = versions.constFind(path);
        known != versions.cend() && known->size == state.size && known->modifiedAt == state.modifiedAt)
        co_return known->version;
    const FileVersion version = co_await FileVersion::ReadAsync(path, stop);
    versions.insert(path, {state.size, state.modifiedAt, version});
    co_return version;
}

/// True if the file is on a memory card, or in a copy of its folders. Only cameras write clips there.
bool IsInCameraFolder(const QString& path) {
    // Compare the case, too: users may well export into a folder "Private".
    static const QRegularExpression folder(QStringLiteral("/(DCIM|PRIVATE|CONTENTS)/"));
    return path.contains(folder);
}

/// True if this is another photo or clip than the asset's, which only has the same name. This happens when the user
/// puts another memory card in. `version` has another content than the asset's file.
bool IsOtherPhotoOrClip(const AddedFile& added, const FileVersion& version) {
    const AssetFields& asset = *added.asset;
    switch (Asset::MediaTypeFromType(asset.Type)) {
    case MediaType::Photo:
        // The same picture with another date is the same photo: the user has corrected the time of the camera.
        return version.Picture != added.knownPicture && asset.FileTakenAt && version.TakenAt
               && version.TakenAt != asset.FileTakenAt;
    case MediaType::Video:
        // The time in a clip doesn't help: video editors write a new one into each export.
        return IsInCameraFolder(added.path);
    default:
        return false;
    }
}

/// Compares a file with the asset's version of it. Returns nothing if the user needn't know about the difference.
/// `version` isn't set if the file doesn't exist.
std::optional<ChangedFile> FindChange(const AddedFile& added, const std::optional<FileVersion>& version) {
    if (version && version->Digest == added.digest)
        return {};
    const Asset asset(added.asset);
    ChangedFile file{asset.ID(), UploadStep::GetAssetLabel(asset, added.isRaster), asset.Status(), added.isRaster};
    const bool isMissing = !version || IsOtherPhotoOrClip(added, *version);
    // Without a copy, the upload has to send the original. But the portal already has it if the reviewers have sent the
    // asset back, and perhaps after an interrupted upload.
    const bool needsOriginal = !added.copyModifiedAt && (!asset.IsOnKRT() || asset.ReImported());
    if (needsOriginal) {
        // Any other content counts, even if only the metadata have changed: the upload would refuse the file.
        file.IsMissing = isMissing;
        return file;
    }
    if (isMissing || version->Picture == added.knownPicture)
        return {};
    file.NewPicture = version->Picture;
    return file;
}

/// Checks files of the same folder.
Task<std::vector<ChangedFile>> CheckFilesAsync(std::vector<AddedFile> files, std::stop_token stop) {
    std::vector<ChangedFile> found;
    QStringList paths;
    for (const AddedFile& file : files)
        paths << file.path;
    std::vector<FileState> states(files.size());
    try {
        states = co_await AccessFileAsync(
            paths.first(),
            [paths] {
                std::vector<FileState> result;
                for (const QString& path : paths)
                    result.push_back(GetState(path));
                return result;
            },
            stop);
    } catch (const FolderNotResponding&) {
        // The files count as missing.
    }
    for (size_t i = 0; i < files.size(); ++i) {
        const AddedFile& file = files[i];
        std::optional<FileVersion> version;
        if (states[i].exists) {
            if (!MayHaveChanged(file, states[i]))
                continue;
            try {
                version = co_await ReadVersionAsync(file.path, states[i], stop);
            } catch (const TaskCancelled&) {
                throw;
            } catch (const Exception&) {
                // A file that can't be read counts as missing, too.
            }
        }
        if (const auto change = FindChange(file, version))
            found.push_back(*change);
    }
    co_return found;
}

} // namespace

Task<std::vector<ChangedFile>> FindChangedFilesAsync(std::vector<std::shared_ptr<const AssetFields>> assets,
                                                     std::stop_token stop) {
    // Check several files at once, but not so many that a slow drive needs a minute for them. It would count as dead.
    constexpr size_t MaxFilesAtOnce = 20;
    std::vector<ChangedFile> found;
    const auto folders = co_await OnPool([assets = std::move(assets)] { return GroupByFolder(assets); });
    for (const auto& [folder, files] : folders)
        for (size_t first = 0; first < files.size(); first += MaxFilesAtOnce) {
            const auto begin = files.begin() + ptrdiff_t(first);
            const auto end = files.begin() + ptrdiff_t(std::min(first + MaxFilesAtOnce, files.size()));
            const auto changed = co_await CheckFilesAsync(std::vector(begin, end), stop);
            found.insert(found.end(), changed.begin(), changed.end());
        }
    co_return found;
}

void AcceptOldVersions(const std::vector<ChangedFile>& files) {
    for (const ChangedFile& file : files)
        if (const auto asset = Dbs::Assets()[file.AssetID]; asset && !file.NewPicture.isEmpty())
            asset->SetKnownPictureAndNotify(file.NewPicture, file.IsRaster);
}

} // namespace Velmora
