#pragma once

#include "backend/ETag.h"
#include "base/Task.h"

#include <QCryptographicHash>

namespace Velmora {

/// Sends one file part by part, a few at a time. No more than those are ever in memory.
class ChunkedUpload {
public:
    struct Chunk {
        /// From 1.
        qint32 Number;
        QByteArray Bytes;
        QString Digest;
        /// Wants to know how many of the bytes have left.
        std::function<void(qint64)> OnBytesSent = {};
    };

    /// Each gets a percentage of the file.
    struct Progress {
        /// The parts that were set on their way.
        std::function<void(int)> OnStarted;
        /// The bytes that have left.
        std::function<void(int)> OnSent;
    };

    /// Brings a part to the storage, and returns its entity tag.
    using ChunkSender = std::function<Task<QString>(Chunk)>;

    /// The parts in flight, unless the settings ask for one.
    static constexpr int MaxParallelChunks = 5;

    ChunkedUpload(QString path, qint64 length, ChunkSender send, Progress progress);

    /// Throws APIFatalException for a missing file.
    static Task<qint64> GetFileSizeAsync(QString path);

    qint64 Length() const { return length_; }

    /// Returns the receipts in the order of the parts. After a failure no further part is begun, and it is thrown once
    /// those in flight have ended.
    Task<std::vector<ETag>> RunAsync(int maxParallelChunks);

    /// The MD5 of all that was sent.
    QByteArray Digest() const { return digest_.result(); }

private:
    Task<> SendChunksAsync();
    Task<Chunk> ReadAsync(qint64 offset);
    int ToPercentage(qint64 bytes) const;

    const QString path_;
    const ChunkSender send_;
    const Progress progress_;
    const qint64 length_;
    /// Of the next part.
    qint64 nextOffset_ = 0;
    /// Lets the parts into the digest one by one, in their order.
    AsyncMutex readMutex_;
    QCryptographicHash digest_{QCryptographicHash::Md5};
    qint64 sentBytes_ = 0;
    std::vector<ETag> etags_;
    std::exception_ptr failure_;
};

} // namespace Velmora
