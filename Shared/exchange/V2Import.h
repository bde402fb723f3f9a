#pragma once

#include "exchange/V2Records.h"

#include <QHash>

#include <functional>

namespace Velmora {

class Batch;
class HistoryItem;
enum class BatchType;

/// Brings the assets and releases of the program's second version into the catalogue, one file after the other. What
/// cannot be read is left out, and the history tells why. Releases come first, since the assets refer to them.
class V2Import {
public:
    /// The batch for new assets of that kind, with their own files or without.
    using BatchProvider = std::function<std::shared_ptr<Batch>(BatchType type, bool withFiles)>;

    explicit V2Import(BatchProvider getBatch) : getBatch_(std::move(getBatch)) {}

    /// Throws Exception when the file of terms or that of tags is damaged.
    static Task<> CheckKeywordFiles();

    Task<> ImportReleases(std::stop_token stop);
    Task<> ImportAssets(std::stop_token stop);

    /// The assets that are in the catalogue now, or were left out for a reason that will last.
    int DoneCount() const { return doneCount_; }

    /// The assets and releases that could not be read or stored.
    int FailedCount() const { return failedCount_; }

private:
    struct PictureResult;

    Task<> ImportRelease(QString path);
    Task<> ImportAsset(QString path);
    Task<> AddAsset(V2Asset old, bool copyFiles, QByteArray hash, HistoryItem historyItem);
    static PictureResult MakePictures(const V2Asset& old, const QUuid& assetID, bool copyFiles);

    BatchProvider getBatch_;
    /// What became of the old releases, by their old numbers.
    QHash<qint32, QUuid> importedReleaseIDs_;
    int doneCount_ = 0;
    int failedCount_ = 0;
};

/// Tells the product's backend when the old assets came to the second brand's site, which it cannot learn elsewhere.
/// Throws TaskCancelled.
Task<> SendV2UploadDates(std::stop_token stop);

} // namespace Velmora
