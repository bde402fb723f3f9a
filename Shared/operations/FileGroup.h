#pragma once

#include "submission/Batch.h"

#include <QStringList>

namespace Velmora {

/// The files of an asset to be: one, or the vector file of an illustration with its picture.
struct FileGroup {
    BatchType Type = BatchType::Photo;
    /// Empty for an illustration that is a picture only.
    QString MainPath;
    /// The picture of an illustration, else empty.
    QString RasterPath;

    /// The file that tells about the asset.
    const QString& RasterOrMainPath() const { return RasterPath.isEmpty() ? MainPath : RasterPath; }

    QString FileName() const;

    /// A vector file needs a picture.
    bool IsValid() const { return Type != BatchType::Illustration || !RasterPath.isEmpty(); }

    // For the job history.

    QString HistoryAction() const;
    QString HistoryResult() const;

    /// In the order of the paths, without metadata files. A vector file and a picture of the same name in the same
    /// folder go together into a batch of illustrations.
    static std::vector<FileGroup> CreateListFromPaths(const QStringList& paths, BatchType type);
};

} // namespace Velmora
