#pragma once

#include "backend/ETag.h"
#include "base/Task.h"

#include <QCryptographicHash>

namespace Velmora {

/// Sends one file to the storage in chunks, several at the same time. Only these chunks are in memory. AssetFileUpload
/// and ReleaseUpload use this class.
class ChunkedUpload {
public:
    struct Chunk {
        /// The number of the chunk in the file, counted from 1.
        qint32 Number;
        QByteArray Bytes;
        /// The SHA-256 digest, which the portal needs to sign the chunk's address.
        QString Digest;
        /// Call this while the chunk is being sent, with the number of its bytes that have been sent so far.
        std::function<void(qint64)> OnBytesSent = {};
    };

    /// Functions that receive the progress, as a percentage of the file.
    struct Progress {
        /// Called whenever the upload of more chunks starts, including the first ones. The percentage counts these
        /// chunks as if they had been sent.
        std::function<void(int)> OnStarted;
        /// Called while chunks are being sent. The percentage counts only what has really been sent.
        std::function<void(int)> OnSent;
    };

    /// Sends a chunk to the storage and returns its entity tag (ETag).
    using ChunkSender = std::function<Task<QString>(Chunk)>;

    /// How many chunks of a file are sent at the same time, unless the settings allow only one.
    static constexpr int MaxParallelChunks = 5;

    /// The token stops only the reading of the file. `send` has to stop by itself.
    ChunkedUpload(QString path, qint64 length, ChunkSender send, Progress progress, std::stop_token stop);

    /// Returns the size of a file. Throws AssetFileFailure if the file is missing, and APIFatalException if its drive
    /// does not respond. The message names the file, unless `nameInMessage` is empty, as for the main file of an
    /// asset.
    static Task<qint64> GetFileSizeAsync(QString path, QString nameInMessage, std::stop_token stop);

    qint64 Length() const { return length_; }

    /// Sends the file, and returns the entity tags in the order of the chunks. After a failure, sends no further
    /// chunks, waits for those that are being sent, and throws the failure.
    Task<std::vector<ETag>> SendFileAsync(int maxParallelChunks);

    /// Returns the MD5 digest of the whole file, as it was sent.
    QByteArray Digest() const { return digest_.result(); }

private:
    Task<> SendChunksAsync();
    Task<Chunk> ReadChunkAsync(qint64 offset);
    int ToPercentage(qint64 bytes) const;

    const QString path_;
    const ChunkSender send_;
    const Progress progress_;
    const qint64 length_;
    const std::stop_token stop_;
    /// Where the next chunk begins in the file.
    qint64 nextOffset_ = 0;
    /// Locked while a chunk is read and added to `digest_`, so that the chunks are added in the order of the file.
    AsyncMutex readMutex_;
    QCryptographicHash digest_{QCryptographicHash::Md5};
    qint64 sentBytes_ = 0;
    std::vector<ETag> etags_;
    std::exception_ptr failure_;
};

} // namespace Velmora
