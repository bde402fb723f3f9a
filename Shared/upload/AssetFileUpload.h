#pragma once

#include "upload/AssetFile.h"
#include "upload/UploadStep.h"

namespace Velmora {

/// Sends the files of an asset to the contribution that the portal has for it.
class AssetFileUpload : public UploadStep {
public:
    /// The job gets the sizes of the files.
    AssetFileUpload(const Context& context, HistoryItem& job)
        : UploadStep(context), job_(job), assetAtStart_(*context.Asset) {}

    /// Sends the asset's main file and its raster file, as far as it has them.
    Task<> UploadAsync() { return SendFilesAsync({}); }

    /// Sends them in place of the files that the contribution has.
    Task<> ReplaceAsync(QString bucket) { return SendFilesAsync(std::move(bucket)); }

    /// Throws Exception when the user has given the asset another file since, once that is there.
    Task<> RequireUnchangedAsync() const;

private:
    Task<> SendFilesAsync(std::optional<QString> replacementBucket);
    Task<> UploadFileAsync(AssetFile file, bool isReplacement);
    void ReportUpload(qint64 length, qint64 milliseconds, bool isReplacement) const;

    HistoryItem& job_;
    const Asset assetAtStart_;
};

} // namespace Velmora
