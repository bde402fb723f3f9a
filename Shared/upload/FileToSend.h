#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// A file that the upload of an asset sends: the program's copy of the file that the user added or, if there is no
/// copy, the user's own file.
struct FileToSend {
    QString Path;
    /// True for the JPEG file of an illustration.
    bool IsRaster = false;
    /// The name that this JPEG file has on the user's disk. Empty for a main file.
    QString RasterName;
    bool IsCopy = false;
    /// The size and the MD5 digest of the file that the user added. 0 or empty if the catalogue doesn't know them.
    qint64 Size = 0;
    QByteArray Digest;

    /// Returns the main file of the asset, its JPEG file, or both.
    static std::vector<FileToSend> ListFor(const Asset& asset);

    /// True if the asset has files, and all of them exist. Throws APIFatalException if their drive doesn't respond.
    static Task<bool> DoAllExistAsync(Asset asset, std::stop_token stop);
};

} // namespace Velmora
