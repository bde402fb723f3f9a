#pragma once

#include <QSet>
#include <QUuid>

namespace Velmora {

/// Lives while assets wait for what their user decides, and until that is done: they are to get another file, releases
/// or pasted texts, or to be deleted. Until then they can't be queued, and no step of their upload starts or comes to
/// its end.
class AwaitedUser {
public:
    explicit AwaitedUser(QSet<QUuid> assetIDs);

    explicit AwaitedUser(const QUuid& assetID) : AwaitedUser(QSet{assetID}) {}

    ~AwaitedUser();
    Q_DISABLE_COPY_MOVE(AwaitedUser)

    static bool IsFor(const QUuid& assetID);

private:
    const QSet<QUuid> assetIDs_;
};

} // namespace Velmora
