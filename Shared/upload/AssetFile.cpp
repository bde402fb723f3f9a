#include "upload/AssetFile.h"

#include "upload/ChangedFiles.h"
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
        co_await ThrowFileChangedAsync(stop);
    co_await RequireSameDigestAsync(co_await FileReader::CalcMD5HashAsync(path_, stop), stop);
    co_return length;
}

Task<> AssetFile::RequireSameDigestAsync(QByteArray digest, std::stop_token stop) const {
    if (!digest_.isEmpty() && digest != digest_)
        co_await ThrowFileChangedAsync(stop);
}

Task<> AssetFile::ThrowFileChangedAsync(std::stop_token stop) const {
    // If the user has put another memory card in, the asset's file is missing, and another photo has its name. Then
    // don't advise the user to send the new version: another photo would be sold under this title. The search only
    // reports missing files that the portal doesn't have, so search as if the portal had none.
    const auto fields = std::make_shared<AssetFields>(*asset_.SharedData());
    fields->ClearUploadData();
    const auto changedFiles = co_await FindChangedFilesAsync({fields}, stop);
    const QString name = isRaster_ ? asset_.RasterOrigName() : asset_.FileOrigName();
    if (GetCurrentDigest() != digest_)
        throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, name));
    for (const ChangedFile& file : changedFiles)
        if (file.IsMissing && file.IsRaster == isRaster_)
            throw UnusableFile(Env::rsc(Phrase::OneFileMissing, file.Name));
    throw UnusableFile(Env::rsc(Phrase::NotTheAddedFile, name));
}

} // namespace Velmora
