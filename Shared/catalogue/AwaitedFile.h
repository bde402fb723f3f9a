#pragma once

#include "base/Task.h"

#include <QUuid>

namespace Velmora {

/// Lives while an asset is to get another file or a release, and has yet to get it. Until then it can't be queued, and
/// no step of its upload starts or comes to its end.
class AwaitedFile {
public:
    explicit AwaitedFile(const QUuid& assetID);
    ~AwaitedFile();
    Q_DISABLE_COPY_MOVE(AwaitedFile)

    static bool IsFor(const QUuid& assetID);

    /// Ends when the asset has its file, or keeps the one that it had.
    static Task<> SettleAsync(QUuid assetID, std::stop_token stop);

private:
    const QUuid assetID_;
};

} // namespace Velmora
