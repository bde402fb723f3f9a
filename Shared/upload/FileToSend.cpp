/*
 * Derives the files to send from an asset's current paths, main file first, and checks from the
 * same list whether they exist.
 */
#include "upload/FileToSend.h"

#include "upload/CancellableFileReader.h"

namespace Velmora {

std::vector<FileToSend> FileToSend::ListFor(const Asset& asset) {
    std::vector<FileToSend> files;
    for (const bool isRaster : {false, true}) {
        const QString path = isRaster ? asset.RasterPath() : asset.FilePath();
        const QString copy = isRaster ? asset.LocalCopyRasterPath() : asset.LocalCopyFilePath();
        const AddedFile& added = asset.GetAddedFile(isRaster);
        // An empty path means that there is no such file, so the list has zero to two entries.
        if (!path.isEmpty())
            files.push_back({path, isRaster, isRaster ? asset.RasterOrigName() : QString(), path == copy, added.Size,
                             added.Digest});
    }
    return files;
}

Task<bool> FileToSend::DoAllExistAsync(Asset asset, std::stop_token stop) {
    const auto files = ListFor(asset);
    for (const FileToSend& file : files)
        if (!(co_await CancellableFileReader::CheckAsync(file.Path, stop)).Exists)
            co_return false;
    // Without files, the loop has checked nothing, so an empty list must give false here.
    co_return !files.empty();
}

} // namespace Velmora
