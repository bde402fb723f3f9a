#pragma once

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

private:
    const QUuid assetID_;
};

} // namespace Velmora
