#pragma once

#include "base/Task.h"

namespace Velmora {

/// A downloaded file isn't signed by the program's maker.
class NotSigned : public Exception {
public:
    explicit NotSigned(const QString& address);
};

/// Downloads a file that will be executed, or an archive with such a file, and saves it at `path`. There is no time
/// limit, since the file may be large. The file's signature is at the same address with `.sig` appended. If the
/// signature is missing or wrong, doesn't keep the file, and throws NotSigned. If a download fails, throws the
/// exception of HttpClient.
Task<> DownloadSignedFile(QString address, QString path, std::stop_token stop);

} // namespace Velmora
