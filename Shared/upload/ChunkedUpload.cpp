/*
 * Sends a file through several worker coroutines. Each claims the next offset, reads that chunk
 * under a lock, sends it and repeats until the file is used up or a worker has failed. They share
 * the offset, tags and failure without a lock, so they must not run on different threads at once.
 * Nothing is reset afterwards, so an object can send its file only once.
 */
#include "upload/ChunkedUpload.h"

#include "upload/AWS.h"
#include "upload/CancellableFileReader.h"
#include "upload/UploadExceptions.h"

#include <cmath>

namespace Velmora {

Task<qint64> ChunkedUpload::GetFileSizeAsync(QString path, QString nameInMessage, std::stop_token stop) {
    const PathInfo file = co_await CancellableFileReader::CheckAsync(path, std::move(stop));
    if (!file.Exists || file.IsFolder)
        throw AssetFileFailure(Phrase::UploadFileNotReadable, nameInMessage);
    co_return file.Size;
}

ChunkedUpload::ChunkedUpload(QString path, qint64 length, ChunkSender send, Progress progress, std::stop_token stop)
    : path_(std::move(path)),
      send_(std::move(send)),
      progress_(std::move(progress)),
      length_(length),
      stop_(std::move(stop)) {}

Task<std::vector<ETag>> ChunkedUpload::SendFileAsync(int maxParallelChunks) {
    std::vector<Task<>> workers;
    while (nextOffset_ < length_ && int(workers.size()) < maxParallelChunks)
        workers.push_back(SendChunksAsync());
    // An empty file has no workers and returns no tags. Skipping the call also avoids a division
    // by zero in ToPercentage.
    if (!workers.empty())
        progress_.OnStarted(ToPercentage(nextOffset_));
    // Workers store their exceptions in `failure_` instead of throwing them, so this loop waits
    // for all of them before the failure is thrown.
    for (auto& worker : workers)
        co_await worker;
    if (failure_)
        std::rethrow_exception(failure_);
    std::ranges::sort(etags_, {}, &ETag::part_number);
    co_return std::move(etags_);
}

Task<> ChunkedUpload::SendChunksAsync() {
    try {
        for (bool isFirst = true; nextOffset_ < length_ && !failure_; isFirst = false) {
            const qint64 offset = nextOffset_;
            const qint64 size = std::min(AWS::ChunkSize, length_ - offset);
            nextOffset_ += size;
            if (!isFirst)
                progress_.OnStarted(ToPercentage(nextOffset_));
            Chunk chunk = co_await ReadChunkAsync(offset);
            // ReadChunkAsync requests a full chunk even at the end, so extra bytes after a shorter
            // last chunk are noticed, too.
            if (chunk.Bytes.size() != size)
                throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, path_));
            qint64 reportedBytes = 0;
            chunk.OnBytesSent = [this, &reportedBytes](qint64 bytes) {
                // `bytes` is a running total, so add only the increase: reports of 100 and 250 add
                // 100 and 150.
                sentBytes_ += bytes - std::exchange(reportedBytes, bytes);
                progress_.OnSent(ToPercentage(sentBytes_));
            };
            const qint32 number = chunk.Number;
            const QString etag = co_await send_(std::move(chunk));
            etags_.push_back({number, etag});
        }
    } catch (...) {
        if (!failure_)
            failure_ = std::current_exception();
    }
}

Task<ChunkedUpload::Chunk> ChunkedUpload::ReadChunkAsync(qint64 offset) {
    const auto lock = co_await readMutex_.LockAsync();
    const QByteArray bytes = co_await CancellableFileReader::ReadAsync(path_, offset, AWS::ChunkSize, stop_);
    // Offsets are multiples of ChunkSize, so offset 0 gives number 1, and offset ChunkSize gives
    // 2.
    co_return co_await OnPool([bytes, offset, digest = &digest_] {
        digest->addData(bytes);
        return Chunk{qint32(offset / AWS::ChunkSize + 1), bytes, AWS::encrypt(bytes)};
    });
}

int ChunkedUpload::ToPercentage(qint64 bytes) const {
    return int(std::nearbyint(100.0 * double(bytes) / double(length_)));
}

} // namespace Velmora
