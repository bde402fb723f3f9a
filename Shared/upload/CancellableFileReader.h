#pragma once

#include "base/PathCheck.h"

namespace Velmora {

/// Reads the files that an upload or the replacement of a file needs. They may be on a drive that doesn't respond, such
/// as a network drive without a connection.
///
/// All functions throw TaskCancelled as soon as the token requests a stop. They throw APIFatalException if the drive
/// hasn't responded for a minute. After that, they throw at once for all files in the same folder, until it responds
/// again.
///
/// The copies that the program makes in its data folder are different: checking them can't be cancelled, because a
/// cancelled upload needs the result to clean up.
class CancellableFileReader {
public:
    /// Returns what is at this path. A relative path always counts as missing, see CheckPath.
    static Task<PathInfo> CheckAsync(QString path, std::stop_token stop);

    /// Reads a part of a file. Returns fewer bytes than `size` if the file ends before. Throws Exception if the file
    /// can't be read.
    static Task<QByteArray> ReadAsync(QString path, qint64 offset, qint64 size, std::stop_token stop);
};

} // namespace Velmora
