/*
 * Finds the files that belong to an asset, names their formats, and deletes the asset with its
 * files. The path methods prefer the program's local copy and fall back to the original path, and
 * the check before an upload builds on them.
 */
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "submission/Reviews.h"

#include <QDir>

namespace Velmora {

namespace {

// Only the copy is checked. The original path is returned even if it is empty or its file is gone,
// so callers must check the result.
QString ChooseExistingPath(const QString& copy, const QString& original) {
    return !copy.isEmpty() && QFile::exists(copy) ? copy : original;
}

} // namespace

ImgType Asset::OrigImgType() const {
    switch (AssetMediaType()) {
    case MediaType::Illustration:
        return ImgType::eps;
    case MediaType::Video:
        return ImgType::mov;
    default:
        return ImgType::jpg;
    }
}

// The cases must match those of OrigImgType, or a file's type and its MIME type would contradict
// each other.
QString Asset::MimeType() const {
    switch (AssetMediaType()) {
    case MediaType::Illustration:
        return QStringLiteral("application/postscript");
    case MediaType::Video:
        return QStringLiteral("video/quicktime");
    default:
        return QStringLiteral("image/jpeg");
    }
}

QString Asset::LocalCopyFilePath() const {
    return GetFullResImagePath(ImgSize::Full);
}

QString Asset::LocalCopyRasterPath() const {
    return Type() == AssetType::Illustration ? GetImagePath(ImgSize::Full) : QString();
}

QString Asset::FilePath() const {
    return ChooseExistingPath(LocalCopyFilePath(), FileOrigPath());
}

QString Asset::RasterPath() const {
    return ChooseExistingPath(LocalCopyRasterPath(), RasterOrigPath());
}

// At least one path must be known, and each known path must lead to a file. An illustration whose
// vector file exists but whose raster is gone gives false.
bool Asset::PhysicalUploadFilesFound() const {
    const QString file = FilePath();
    const QString raster = RasterPath();
    // The portal reports only a file's name. Without a folder, QFile::exists would find any file of that name in the
    // working directory.
    const auto exists = [](const QString& path) { return QDir::isAbsolutePath(path) && QFile::exists(path); };
    return (!file.isEmpty() || !raster.isEmpty()) && (file.isEmpty() || exists(file))
           && (raster.isEmpty() || exists(raster));
}

// Deletes only the local copies, not the files at FileOrigPath and RasterOrigPath.
void Asset::DeleteFullResFiles() const {
    Img::DeleteIfExists(LocalCopyFilePath());
    if (const QString raster = LocalCopyRasterPath(); !raster.isEmpty())
        Img::DeleteIfExists(raster);
}

void Asset::Delete() {
    const QUuid id = ID();
    for (const auto& review : Dbs::Reviews().AsList())
        review->RemoveAsset(id);
    // The cached files are deleted below even if the catalogue no longer has the asset.
    if (const auto stored = Dbs::Assets()[id])
        Dbs::Assets().Remove(stored);
    DeleteCachedFiles(id);
}

void Asset::DeleteCachedFiles(const QUuid& id) {
    // The lambda holds its own copy of the ID, because the task may run after the caller's ID is
    // gone.
    Forget(OnPool([id] { Img::DeleteAll(id); }));
}

void Asset::LimitTitleLength() {
    constexpr qsizetype MaxLength = 255;
    if (Title().size() > MaxLength)
        SetTitle(Title().left(MaxLength));
}

} // namespace Velmora
