#pragma once

#include "base/Task.h"

namespace Velmora {

/// A downloaded file isn't signed by the program's maker.
class NotSigned : public Exception {
public:
    explicit NotSigned(const QString& address);
};

/// Downloads a file that will be executed, or an archive with such a file, and saves it at `path`. There is no time
/// limit. The signature of the file has the same address with `.sig` at the end. If the program's maker hasn't signed
/// the file, deletes it and throws NotSigned. If a download fails, throws the exception of HttpClient.
Task<> DownloadSignedFile(QString address, QString path, std::stop_token stop);

} // namespace Velmora
