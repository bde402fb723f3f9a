#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// A file that an asset is made of, as it was when it was added. By now another may lie in its place: the clip of the
/// next card, one that was exported anew, or half a copy. Where the asset knows no size or digest, it isn't compared.
class AssetFile {
public:
    /// Those that the asset has. It outlives them.
    static std::vector<AssetFile> ListFor(const Asset& asset);

    const QString& Path() const { return path_; }

    /// Whether it is the picture beside an illustration's vector file.
    bool IsRaster() const { return isRaster_; }

    /// Returns its length. Throws APIFatalException for a missing file, and as RequireSameDigest does for one of
    /// another length.
    Task<qint64> CheckSizeAsync() const;

    /// Throws UnusableFile when another was read. If that is so since the user has just replaced it, another attempt is
    /// worth while.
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
