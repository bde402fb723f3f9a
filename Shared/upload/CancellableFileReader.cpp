/*
 * Reads files in short accesses, so that a stop request can take effect between them. Files in the
 * account's asset folder go straight to the pool, while other paths go through an access that can
 * report a folder as not responding. Each part opens the file anew, so no handle stays open
 * between parts.
 */
#include "upload/CancellableFileReader.h"

#include "backend/APIExceptions.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QFile>

namespace Velmora {

namespace {

/// Runs `work`, a short access to the file at this path, and returns its result.
template <typename Work>
auto AccessAsync(QString path, Work work, std::stop_token stop) -> Task<std::invoke_result_t<Work>> {
    // The slash keeps a folder whose name merely begins the same from matching.
    if (path.startsWith(Env::DataPathAccountAssets() + '/'))
        co_return co_await OnPool(std::move(work));
    try {
        co_return co_await AccessFileAsync(path, std::move(work), std::move(stop));
    } catch (const FolderNotResponding&) {
        // As a fatal exception, this keeps IsWorthRetrying from allowing another attempt.
        throw APIFatalException(Env::rsc(Phrase::DriveDoesNotRespond, path));
    }
}

QByteArray ReadPart(const QString& path, qint64 offset, qint64 size) {
    QFile file(path);
    QByteArray part;
    if (file.open(QFile::ReadOnly) && file.seek(offset))
        part = file.read(size);
    // Reaching the end of the file is no error here: the part is just shorter or empty.
    if (!file.isOpen() || file.error() != QFile::NoError)
        throw Exception(Env::rsc(Phrase::UploadFileNotReadable));
    return part;
}

} // namespace

Task<PathInfo> CancellableFileReader::CheckAsync(QString path, std::stop_token stop) {
    return AccessAsync(path, [path] { return GetPathInfo(path); }, std::move(stop));
}

Task<QByteArray> CancellableFileReader::ReadAsync(QString path, qint64 offset, qint64 size, std::stop_token stop) {
    QByteArray bytes;
    // A part shorter than requested marks the end of the file. With a limit of 4 bytes per access,
    // 10 bytes arrive as 4, 4 and 2. The result may be shorter than `size`.
    for (bool isAtEnd = false; !isAtEnd && bytes.size() < size;) {
        ThrowIfStopped(stop);
        const qint64 position = offset + bytes.size(), partSize = std::min(MaxBytesPerAccess, size - bytes.size());
        const auto readPart = [=] { return ReadPart(path, position, partSize); };
        const QByteArray part = co_await AccessAsync(path, readPart, stop);
        bytes += part;
        isAtEnd = part.size() < partSize;
    }
    co_return bytes;
}

} // namespace Velmora
