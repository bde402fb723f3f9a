#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// A file of an asset, with the size and the MD5 digest that it had when the user added it. With these, the upload
/// makes sure that it doesn't send a different file which has the same path by now, such as a new export. If the
/// catalogue has no size or digest for the file, it isn't compared.
class AssetFile {
public:
    /// Returns the main file and the raster file of an asset, if it has them. The asset must live longer than the
    /// returned objects.
    static std::vector<AssetFile> ListFor(const Asset& asset);

    const QString& Path() const { return path_; }

    /// True if this is the JPEG that belongs to the vector file of an illustration.
    bool IsRaster() const { return isRaster_; }

    /// Returns the current size of the file. If the size has changed, compares the digest too, as RequireSameDigest
    /// does. Throws APIFatalException if the file is missing.
    Task<qint64> CheckSizeAsync() const;

    /// Compares `digest` with that of the file that the user added. Throws UnusableFile if they differ. If the user has
    /// just chosen another file for the asset, throws Exception instead, and the next attempt sends the new file.
    void RequireSameDigest(const QByteArray& digest) const;

private:
    AssetFile(const Asset& asset, bool isRaster);

    QByteArray GetCurrentDigest() const { return isRaster_ ? asset_.RasterHash() : asset_.FileHash(); }

    [[noreturn]] void ThrowFileChanged() const;

    const Asset& asset_;
    bool isRaster_;
    QString path_;
    qint64 size_;
    QByteArray digest_;
};

} // namespace Velmora
