#include "catalogue/FileChange.h"

#include "base/PathCheck.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"

#include <QDir>
#include <QRegularExpression>

#include <map>

namespace Velmora {

namespace {

/// True if the file is on a memory card, or in a copy of its folders. Only cameras write clips there.
bool IsInCameraFolder(const QString& path) {
    // Compare the case, too: users may well export into a folder "Private".
    static const QRegularExpression folder(
        QStringLiteral("/(DCIM|PRIVATE|CONTENTS|M4ROOT|MP_ROOT|AVCHD|XDROOT|BPAV)/"));
    return path.contains(folder);
}

/// `file` has another picture than the asset's file. Returns true if it is another photo or clip, and false if it is
/// another version of the same one.
bool IsOtherPhotoOrClip(const AssetFields& asset, const QString& path, const FileFingerprint& file) {
    switch (Asset::MediaTypeFromType(asset.Type)) {
    case MediaType::Photo:
        return asset.File.TakenAt && file.TakenAt && file.TakenAt != asset.File.TakenAt;
    case MediaType::Video: {
        // Cameras write a time into each clip. A program that cuts a clip keeps or removes this time, and makes the
        // file smaller. So on a memory card, a file is another clip if it has another time, or if it has no time and
        // isn't smaller. Elsewhere, the time proves nothing, because video editors write a new one into each export.
        const auto& addedTime = asset.File.TakenAt;
        const bool wasOnlyCut = addedTime && (file.TakenAt ? file.TakenAt == addedTime : file.Size < asset.File.Size);
        return IsInCameraFolder(path) && !wasOnlyCut && !file.HasSameMediaData(asset.File);
    }
    default:
        return false;
    }
}

/// One of an asset's files. The program has to find out whether it has changed on the disk.
struct FileToCheck {
    std::shared_ptr<const AssetFields> asset;
    bool isRaster = false;
    QString path;
    /// True if the program has a copy of the file that the user added.
    bool hasCopy = false;
};

/// The current size and time of a file.
struct FileState {
    qint64 size = 0;
    DateTime modifiedAt;

    bool operator==(const FileState&) const = default;
};

/// Returns the assets' files, grouped by their folders.
std::map<QString, std::vector<FileToCheck>>
GroupByFolder(const std::vector<std::shared_ptr<const AssetFields>>& assets) {
    std::map<QString, std::vector<FileToCheck>> folders;
    const auto add = [&](FileToCheck file) { folders[QFileInfo(file.path).path()].push_back(std::move(file)); };
    for (const auto& fields : assets) {
        const Asset asset(fields);
        const bool hasRaster = !asset.RasterOrigPath().isEmpty();
        // If the asset has no path at all, add the empty one. It counts as a missing file.
        if (!asset.FileOrigPath().isEmpty() || !hasRaster)
            add({fields, false, asset.FileOrigPath(), QFile::exists(asset.LocalCopyFilePath())});
        if (hasRaster)
            add({fields, true, asset.RasterOrigPath(), QFile::exists(asset.LocalCopyRasterPath())});
    }
    return folders;
}

/// Returns nothing if the file is missing or can't be read.
std::optional<FileState> GetState(const QString& path) {
    // The path of an asset that comes from the portal is only a file name. Don't check it: it could match an unrelated
    // file in the working directory.
    const QFileInfo file(path);
    if (!QDir::isAbsolutePath(path) || !file.isFile() || !file.isReadable())
        return {};
    return FileState{file.size(), DateTime::FromQDateTime(file.lastModified().toUTC())};
}

/// Reads the fingerprint of a file. If the file hasn't changed since an earlier call, returns the earlier result.
Task<FileFingerprint> ReadFingerprintAsync(QString path, FileState state, std::stop_token stop) {
    static QHash<QString, std::pair<FileState, FileFingerprint>> knownFiles;
    if (const auto known = knownFiles.constFind(path); known != knownFiles.cend() && known->first == state)
        co_return known->second;
    const FileFingerprint fingerprint = co_await FileFingerprint::ReadAsync(path, stop);
    // ModifiedAt is empty if the file has just been written. Then don't remember the fingerprint: another change in the
    // same moment would leave the same size and time.
    if (fingerprint.ModifiedAt)
        knownFiles.insert(path, {state, fingerprint});
    co_return fingerprint;
}

/// True if the size and the time of the file show that it is still the one that was added. Otherwise the file has to be
/// read, which can take minutes for a video.
bool IsSurelyUnchanged(const AssetFields& asset, const AddedFile& added, const FileState& state) {
    if (state.size != added.Size)
        return false;
    // Assets that were added before format 43 lack the time of the file. If the file is older than its asset, assume
    // that it hasn't changed. Otherwise the program would read all queued files again after each start.
    if (added.PictureDigest.isEmpty())
        return state.modifiedAt < asset.AddedAt.ToUtc();
    return state.modifiedAt == added.ModifiedAt;
}

/// Returns nothing if the file can't be read.
Task<std::optional<FileFingerprint>> GetCurrentFileAsync(FileToCheck file, FileState state, std::stop_token stop) {
    const AddedFile& added = file.asset->GetAddedFile(file.isRaster);
    if (IsSurelyUnchanged(*file.asset, added, state))
        co_return added;
    // Without a digest to compare the file with, only its size can show a change. If it doesn't, there is no need to
    // read the file.
    const FileFingerprint sizeOnly{.Digest = {}, .Size = state.size};
    if (added.Digest.isEmpty()
        && CompareWithAddedFile(*file.asset, file.isRaster, file.path, sizeOnly) == FileChange::None)
        co_return sizeOnly;
    try {
        co_return co_await ReadFingerprintAsync(file.path, state, stop);
    } catch (const TaskCancelled&) {
        throw;
    } catch (const Exception&) {
        co_return std::nullopt;
    }
}

/// True if the agency has the file that the user added, or if the program can send its copy of that file.
bool CanAgencyGetAddedFile(const Asset& asset, bool hasCopy) {
    return hasCopy || (asset.HasFilesOnPortal() && !asset.ReImported());
}

/// Stores in AddedFile::SeenPicture which new version of the picture was found in the file. But if the file is missing,
/// or contains another photo or clip, changes the result `file` to the new version that was found earlier, if any.
void StoreOrRecallSeenPicture(ChangedFile& file) {
    const auto asset = Dbs::Assets()[file.AssetID];
    // The user may have replaced the file meanwhile.
    if (!asset || asset->GetAddedFile(file.IsRaster).Digest != file.AddedDigest)
        return;
    AddedFile added = asset->GetAddedFile(file.IsRaster);
    if (!IsOneOf(file.Change, {FileChange::Missing, FileChange::OtherPhotoOrClip})) {
        const QByteArray seen = file.Change == FileChange::Picture ? file.File.PictureDigest : QByteArray();
        if (std::exchange(added.SeenPicture, seen) != seen)
            asset->SetAddedFileAndNotify(added, file.IsRaster);
    } else if (!added.SeenPicture.isEmpty() && CanAgencyGetAddedFile(*asset, file.HasCopy)) {
        file.Change = FileChange::Picture;
        file.File = {.Digest = {}, .PictureDigest = added.SeenPicture};
    }
}

/// Checks files of the same folder.
Task<std::vector<ChangedFile>> CheckFilesAsync(std::vector<FileToCheck> files, std::stop_token stop) {
    QStringList paths;
    for (const FileToCheck& file : files)
        paths << file.path;
    std::vector<std::optional<FileState>> states(files.size());
    try {
        states = co_await AccessFileAsync(
            paths.first(),
            [paths] {
                std::vector<std::optional<FileState>> result;
                for (const QString& path : paths)
                    result.push_back(GetState(path));
                return result;
            },
            stop);
    } catch (const FolderNotResponding&) {
        // The files count as missing.
    }
    std::vector<ChangedFile> found;
    for (size_t i = 0; i < files.size(); ++i) {
        const auto& [asset, isRaster, path, hasCopy] = files[i];
        std::optional<FileFingerprint> current;
        if (states[i])
            current = co_await GetCurrentFileAsync(files[i], *states[i], stop);
        ChangedFile file{.AssetID = asset->ID,
                         .IsRaster = isRaster,
                         .Change = CompareWithAddedFile(*asset, isRaster, path, current),
                         .File = current.value_or(FileFingerprint()),
                         .HasCopy = hasCopy,
                         .AddedDigest = asset->GetAddedFile(isRaster).Digest};
        StoreOrRecallSeenPicture(file);
        if (file.Change != FileChange::None)
            found.push_back(std::move(file));
    }
    co_return found;
}

} // namespace

FileChange CompareWithAddedFile(const AssetFields& asset, bool isRaster, const QString& path,
                                const std::optional<FileFingerprint>& file) {
    if (!file)
        return FileChange::Missing;
    const AddedFile& added = asset.GetAddedFile(isRaster);
    // The catalogue of an older version may lack the digests, or even the size.
    if (added.Digest.isEmpty())
        return added.Size == 0 || file->Size == added.Size ? FileChange::None : FileChange::Picture;
    if (file->Digest == added.Digest)
        return FileChange::None;
    if (file->DiffersAtMostInMetadata(added))
        return FileChange::Metadata;
    return IsOtherPhotoOrClip(asset, path, *file) ? FileChange::OtherPhotoOrClip : FileChange::Picture;
}

Task<std::vector<ChangedFile>> FindAndStoreChangesAsync(std::vector<std::shared_ptr<const AssetFields>> assets,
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

bool MustUserKnow(const Asset& asset, const ChangedFile& file) {
    return CanAgencyGetAddedFile(asset, file.HasCopy) ? file.Change == FileChange::Picture
                                                      : file.Change != FileChange::Metadata;
}

} // namespace Velmora
