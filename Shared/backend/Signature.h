#pragma once

#include "base/Task.h"

namespace Velmora {

/// A download that doesn't bear the signature of the program's maker.
class NotSigned : public Exception {
public:
    explicit NotSigned(const QString& address);
};

/// Saves a file that will be executed, or holds what will be, however long it takes. Beside it lies its signature,
/// under the same address with ".sig" behind it. Throws NotSigned when that is not by the owner of the deployment's
/// key, and leaves no file then; else as HttpClient does.
Task<> DownloadSignedFile(QString address, QString path, std::stop_token stop);

} // namespace Velmora
