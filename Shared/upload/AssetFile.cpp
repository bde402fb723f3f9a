#include "upload/AssetFile.h"

#include "upload/ChunkedUpload.h"
#include "upload/FileReader.h"
#include "upload/UploadExceptions.h"

namespace Velmora {

AssetFile::AssetFile(const Asset& asset, bool isRaster)
    : asset_(asset),
      isRaster_(isRaster),
      path_(isRaster ? asset.RasterPath() : asset.FilePath()),
      size_(isRaster ? asset.RasterFileSize() : asset.FileSize()),
      digest_(GetCurrentDigest()) {}

std::vector<AssetFile> AssetFile::ListFor(const Asset& asset) {
    std::vector<AssetFile> files;
    for (const bool isRaster : {false, true})
        if (const AssetFile file(asset, isRaster); !file.path_.isEmpty())
            files.push_back(file);
    return files;
}

Task<bool> AssetFile::DoAllExistAsync(Asset asset, std::stop_token stop) {
    const auto files = ListFor(asset);
    for (const AssetFile& file : files)
        if (!(co_await FileReader::CheckAsync(file.path_, stop)).Exists)
            co_return false;
    co_return !files.empty();
}

Task<qint64> AssetFile::GetSizeOrThrowIfChangedAsync(std::stop_token stop) const {
    const qint64 length = co_await ChunkedUpload::GetFileSizeAsync(path_, stop);
    if (size_ == 0 || length == size_)
        co_return length;
    // The size in the catalogue may be wrong: older versions of the program kept the old size when the user replaced a
    // file. So compare the digest too, if the catalogue has one.
    if (digest_.isEmpty())
        ThrowFileChanged();
    RequireSameDigest(co_await FileReader::CalcMD5HashAsync(path_, stop));
    co_return length;
}

void AssetFile::RequireSameDigest(const QByteArray& digest) const {
    if (!digest_.isEmpty() && digest != digest_)
        ThrowFileChanged();
}

void AssetFile::ThrowFileChanged() const {
    const QString name = isRaster_ ? asset_.RasterOrigName() : asset_.FileOrigName();
    if (GetCurrentDigest() != digest_)
        throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, name));
    throw UnusableFile(Env::rsc(Phrase::NotTheAddedFile, name));
}

} // namespace Velmora
