#pragma once

#include "upload/AssetFile.h"
#include "upload/UploadStep.h"

namespace Velmora {

/// Sends the files of an asset to the storage, and tells the portal when each of them is complete. AssetUpload uses
/// this class for a new contribution, and AssetSubmission to replace the files of an existing one.
///
/// Each file is sent in chunks. Afterwards, its digest is compared with that of the file that the user added.
class AssetFileUpload : public UploadStep {
public:
    /// Adds the sizes of the files to `job`, which is the entry in the history.
    AssetFileUpload(const Context& context, HistoryItem& job)
        : UploadStep(context), job_(job), assetAtStart_(*context.Asset) {}

    /// Sends the files for a new contribution: the main file and the raster file, if the asset has them.
    Task<> UploadAsync() { return SendFilesAsync({}); }

    /// Replaces the files of an existing contribution. `bucket` is the region of the storage that gets the new ones.
    Task<> ReplaceAsync(QString bucket) { return SendFilesAsync(std::move(bucket)); }

    /// Throws Exception if the user has given the asset another file since this object was created. If the user is just
    /// doing so, first waits until the new file is there.
    Task<> RequireUnchangedFilesAsync() const;

private:
    Task<> SendFilesAsync(std::optional<QString> replacementBucket);
    Task<> UploadFileAsync(AssetFile file, bool isReplacement);
    void ReportUpload(qint64 length, qint64 milliseconds, bool isReplacement) const;

    HistoryItem& job_;
    const Asset assetAtStart_;
};

} // namespace Velmora
