#pragma once

#include "submission/Batch.h"

#include <QStringList>

namespace Velmora {

/// The files for one new asset. This is usually one file. An illustration can have two: a vector file and a JPEG file.
struct FileGroup {
    BatchType Type = BatchType::Photo;
    /// The photo, video or vector file. Empty for an illustration that has only a JPEG file.
    QString MainPath;
    /// The JPEG file of an illustration. Empty for photos and videos.
    QString RasterPath;
    /// More JPEG files with the name of the vector file. The program can't know which one belongs to the vector file,
    /// so it adds none of these files.
    QStringList OtherRasterPaths = {};

    /// The file whose embedded metadata describes the asset.
    const QString& RasterOrMainPath() const { return RasterPath.isEmpty() ? MainPath : RasterPath; }

    /// The name under which messages mention the group.
    QString FileName() const;

    /// False for a vector file that doesn't have exactly one JPEG file. The agency needs both.
    bool IsValid() const {
        return Type != BatchType::Illustration || (!RasterPath.isEmpty() && OtherRasterPaths.isEmpty());
    }

    // Texts for the list of finished uploads, syncs and imports (see History).

    QString HistoryAction() const;
    QString HistoryResult() const;

    /// Divides the files into groups, in the order of the paths. Metadata files are left out. For a batch of
    /// illustrations, a vector file and the JPEG files with the same name and folder form one group.
    static std::vector<FileGroup> CreateListFromPaths(const QStringList& paths, BatchType type);
};

} // namespace Velmora
