#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// A file of an asset, with the size and the MD5 digest that it had when the user added it. The upload compares both,
/// so that it doesn't send another file that has the same path by now, such as a new export. If the catalogue has
/// neither size nor digest, the upload sends any file with this path.
class AssetFile {
public:
    /// Returns the asset's files: its main file, its raster file (see IsRaster), or both. The asset must live longer
    /// than the returned objects.
    static std::vector<AssetFile> ListFor(const Asset& asset);

    /// True if the asset has files, and all of them exist. Throws APIFatalException if their drive doesn't respond.
    static Task<bool> DoAllExistAsync(Asset asset, std::stop_token stop);

    const QString& Path() const { return path_; }

    /// True if this is the JPEG of an illustration. The main file is then a vector file, if there is one.
    bool IsRaster() const { return isRaster_; }

    /// Returns the current size of the file. If the size has changed since the user added the file, also checks the
    /// digest, and throws like RequireSameDigestAsync. Throws APIFatalException if the file is missing or its drive
    /// doesn't respond.
    Task<qint64> GetSizeOrThrowIfChangedAsync(std::stop_token stop) const;

    /// Throws UnusableFile if `digest` isn't the digest of the file that the user added. The upload then makes no
    /// further attempt. But if the user has just replaced the asset's file, throws Exception, and the next attempt
    /// sends the new file.
    Task<> RequireSameDigestAsync(QByteArray digest, std::stop_token stop) const;

private:
    AssetFile(const Asset& asset, bool isRaster);

    QByteArray GetCurrentDigest() const { return isRaster_ ? asset_.RasterHash() : asset_.FileHash(); }

    Task<> ThrowFileChangedAsync(std::stop_token stop) const;

    const Asset& asset_;
    bool isRaster_;
    QString path_;
    qint64 size_;
    QByteArray digest_;
};

} // namespace Velmora
