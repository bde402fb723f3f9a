#pragma once

#include "exchange/V2Records.h"

#include <QHash>

#include <functional>

namespace Velmora {

class Batch;
class HistoryItem;
enum class BatchType;

/// Imports the assets and releases of the program's version 2, one file after the other. If a file can't be read, it is
/// skipped, and the history says why. Import the releases first, since the assets refer to them.
class V2Import {
public:
    /// Returns the batch for an imported asset. `withFiles` is true if the asset wasn't submitted yet and its files
    /// still exist.
    using BatchProvider = std::function<std::shared_ptr<Batch>(BatchType type, bool withFiles)>;

    explicit V2Import(BatchProvider getBatch) : getBatch_(std::move(getBatch)) {}

    /// Throws Exception if version 2's file with the terms or its file with the tags is damaged.
    static Task<> ThrowIfKeywordFilesDamaged();

    Task<> ImportReleases(std::stop_token stop);
    Task<> ImportAssets(std::stop_token stop);

    /// Returns how many assets of version 2 need no further import: they were imported, were already in the catalogue,
    /// or can't be used, for example because their picture is too small. Assets with an unknown status don't count.
    int DoneCount() const { return doneCount_; }

    /// Returns how many assets and releases couldn't be read or stored.
    int FailedCount() const { return failedCount_; }

private:
    struct PictureResult;

    Task<> ImportRelease(QString path);
    Task<> ImportAsset(QString path);
    Task<> AddAsset(V2Asset old, bool copyFiles, QByteArray hash, HistoryItem historyItem);
    static PictureResult MakePictures(const V2Asset& old, const QUuid& assetID, bool copyFiles);

    BatchProvider getBatch_;
    /// The IDs of the imported releases. The keys are their numbers in version 2.
    QHash<qint32, QUuid> importedReleaseIDs_;
    int doneCount_ = 0;
    int failedCount_ = 0;
};

/// Sends the upload dates of assets from the data of the program's version 2 to our backend, which can't get them in
/// another way. Includes only assets that are for sale on the site Lumbre. Throws TaskCancelled if `stop` is requested.
Task<> ReportV2UploadDatesToBackend(std::stop_token stop);

} // namespace Velmora
