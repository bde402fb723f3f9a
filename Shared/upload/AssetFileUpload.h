#pragma once

#include "upload/FileToSend.h"
#include "upload/UploadStep.h"

namespace Velmora {

/// Sends the files of an asset to the storage, and tells the portal when each of them is complete. AssetUpload uses
/// this class for a new contribution (the portal's record of an asset), and AssetSubmission to replace the files of an
/// existing one.
///
/// Each file is sent in chunks. Afterwards, its digest is compared with that of the file that the user added.
class AssetFileUpload : public UploadStep {
public:
    /// `job` is the entry of this upload in the history. It gets the total size of the files.
    AssetFileUpload(const Context& context, HistoryItem& job)
        : UploadStep(context), job_(job), assetAtStart_(*context.Asset) {}

    /// Sends all files of the asset for a new contribution. An illustration may have two: a vector file and a JPEG.
    Task<> UploadAsync() { return SendFilesAsync({}); }

    /// Replaces the files of an existing contribution. `bucket` is the region of the storage that gets the new files.
    Task<> ReplaceAsync(QString bucket) { return SendFilesAsync(std::move(bucket)); }

    /// Throws if the user has replaced a file of the asset since this object was created. If the user is still
    /// replacing a file, first waits until that is done.
    Task<> RequireUnchangedFilesAsync() const;

private:
    Task<> SendFilesAsync(std::optional<QString> replacementBucket);
    Task<> UploadFileAsync(FileToSend file, bool isReplacement);
    Task<> ThrowBecauseFileDiffersAsync(FileToSend file) const;
    void ReportUpload(qint64 length, qint64 milliseconds, bool isReplacement) const;

    HistoryItem& job_;
    const Asset assetAtStart_;
};

} // namespace Velmora
