#pragma once

#include "submission/Batch.h"

#include <QStringList>

namespace Velmora {

/// The files for one new asset. This is usually one file. An illustration can have two: a vector file and a picture of
/// it.
struct FileGroup {
    BatchType Type = BatchType::Photo;
    /// The photo, video or vector file. Empty for an illustration that has only a picture.
    QString MainPath;
    /// The picture of an illustration. Empty for photos and videos.
    QString RasterPath;

    /// The file whose embedded metadata describes the asset.
    const QString& RasterOrMainPath() const { return RasterPath.isEmpty() ? MainPath : RasterPath; }

    QString FileName() const;

    /// False for a vector file without a picture, because the agency needs both.
    bool IsValid() const { return Type != BatchType::Illustration || !RasterPath.isEmpty(); }

    // Texts for the list of finished uploads, syncs and imports (see History).

    QString HistoryAction() const;
    QString HistoryResult() const;

    /// Divides the files into groups, in the order of the paths. Metadata files are left out. For a batch of
    /// illustrations, a vector file and a picture with the same name and folder form one group.
    static std::vector<FileGroup> CreateListFromPaths(const QStringList& paths, BatchType type);
};

} // namespace Velmora
