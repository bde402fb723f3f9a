#include "upload/AssetFileUpload.h"

#include "base/Clock.h"
#include "catalogue/PendingUserDecision.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "upload/AWS.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/ChunkedUpload.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

Task<QString> UploadChunkWithRetriesAsync(ChunkedUpload::Chunk chunk, QString contributionID, bool isRaster,
                                          std::stop_token stop) {
    for (RetrySchedule attempts({0, 0});; co_await attempts.PauseAsync(stop)) {
        const bool allowProxy = attempts.IsLastAttempt() && Dbs::Options().Is(Switch::AllowAWSAssetProxy);
        try {
            const auto target =
                co_await KRTCmd::AuthorizeContributionAsync(contributionID, chunk.Number, chunk.Digest, isRaster, stop);
            co_return co_await Singleton<AWS>::Instance().UploadWithProxyRetryAsync(
                target.upload_url, target.headers, chunk.Bytes, allowProxy, stop, chunk.OnBytesSent);
        } catch (...) {
            const auto failure = std::current_exception();
            VL::ReportAppEvent(AppEvent::ChunkNotUploaded, failure);
            if (!attempts.ShouldRetryAfter(failure, CastFailure<AddressRefused>(failure)))
                throw;
        }
    }
}

} // namespace

Task<> AssetFileUpload::SendFilesAsync(std::optional<QString> replacementBucket) {
    if (replacementBucket) {
        // A sync may be sending edits of this asset. Wait for the portal's answer, because it still describes the old
        // file. If it came later, it would remove the mark that RequireSendingAllFieldsAndNotify sets below.
        co_await AssetMetadataWriter::WaitForWritesToPortalAsync(asset_.ID(), stop_);
        // Save that the portal is getting new files. The portal fills some fields with metadata from a new file. If
        // this attempt fails, the next one would otherwise take these values for edits that somebody has made on the
        // portal.
        asset_.RequireSendingAllFieldsAndNotify();
        co_await SaveCatalogueOrThrowAsync();
    }
    for (const FileToSend& file : FileToSend::ListFor(asset_)) {
        if (replacementBucket)
            co_await KRTCmd::ReplaceContributionAsync(asset_, *replacementBucket, file.IsRaster, stop_);
        co_await UploadFileAsync(file, replacementBucket.has_value());
    }
}

Task<> AssetFileUpload::UploadFileAsync(FileToSend file, bool isReplacement) {
    const qint64 startedAt = Clock::Current().MonotonicMs();
    const QString contributionID = asset_.KRTID();
    const qint64 length = co_await ChunkedUpload::GetFileSizeAsync(file.Path, file.RasterName, stop_);
    ChunkedUpload upload(
        file.Path, length,
        [&](auto chunk) { return UploadChunkWithRetriesAsync(std::move(chunk), contributionID, file.IsRaster, stop_); },
        context_.Progress, stop_);
    job_.FileSize += length;
    const auto etags = co_await upload.SendFileAsync(
        Dbs::Options().Is(Switch::ForceSequentialChunkUpload) ? 1 : ChunkedUpload::MaxParallelChunks);
    if (!file.Digest.isEmpty() && upload.Digest() != file.Digest)
        co_await ThrowBecauseFileDiffersAsync(file);
    co_await KRTCmd::UpdateContributionAsync(contributionID, etags, file.IsRaster, stop_);
    ReportUpload(length, Clock::Current().MonotonicMs() - startedAt, isReplacement);
}

/// Throws Exception if the next attempt can send the file as it is now, and UnusableFile if it can't.
Task<> AssetFileUpload::ThrowBecauseFileDiffersAsync(FileToSend file) const {
    const auto hasSameDigest = [&] { return asset_.GetAddedFile(file.IsRaster).Digest == file.Digest; };
    // If only the metadata have changed, this stores the new digest. The user may also have just replaced the file.
    if (hasSameDigest() && !file.IsCopy)
        co_await RequireFilesAndStoreDigestsAsync();
    if (hasSameDigest())
        throw UnusableFile(Phrase::NotTheAddedFile, file.RasterName);
    throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, QFileInfo(file.Path).fileName()));
}

Task<> AssetFileUpload::RequireUnchangedFilesAsync() const {
    co_await context_.WaitWhileUserIsBusy([this] { return PendingUserDecision::BlocksUploadOf(asset_); });
    // When the user chooses another file for the asset, Macro_ReImportAsset requests this stop. Check it before the
    // digests: they stay the same if the other file can't be used, but the user no longer wants to upload the old one.
    ThrowIfStopped(stop_);
    if (asset_.FileHash() != assetAtStart_.FileHash() || asset_.RasterHash() != assetAtStart_.RasterHash())
        throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, asset_.FileOrRasterOrigName()));
}

void AssetFileUpload::ReportUpload(qint64 length, qint64 milliseconds, bool isReplacement) const {
    const QStringList values{QString::number(int(asset_.Type())),
                             BatchKRTID(),
                             asset_.KRTID(),
                             QString::number(int(Dbs::Options().Data().UploadRegion)),
                             QString::number(length),
                             QString::number(milliseconds),
                             QString::number(asset_.TPlusNominated()),
                             QString::number(isReplacement),
                             QString::number(Dbs::Admin().DomainIsQUARRIN())};
    VL::ReportAppEvent(AppEvent::FileUploaded, nullptr, values.join(';'));
}

} // namespace Velmora
