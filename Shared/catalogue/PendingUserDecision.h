#pragma once

#include <QSet>
#include <QUuid>

#include <memory>
#include <vector>

namespace Velmora {

class Asset;

/// Lives while assets wait for what their user decides, and until that is done: they are to get another file, releases
/// or pasted texts, or to be deleted. Until then they can't be queued, and no step of their upload starts or comes to
/// its end.
class PendingUserDecision {
public:
    explicit PendingUserDecision(const QUuid& assetID) : PendingUserDecision(QSet{assetID}) {}

    /// For assets, or for batches with all that they hold. Those that aren't queued may be so in a moment: one that is
    /// getting another file goes back there by itself.
    template <typename Item>
    explicit PendingUserDecision(const std::vector<std::shared_ptr<Item>>& items)
        : PendingUserDecision(CollectIDs(items)) {}

    ~PendingUserDecision();
    Q_DISABLE_COPY_MOVE(PendingUserDecision)

    static bool Affects(const Asset& asset);

private:
    explicit PendingUserDecision(QSet<QUuid> ids);

    template <typename Items>
    static QSet<QUuid> CollectIDs(const Items& items) {
        QSet<QUuid> ids;
        ids.reserve(qsizetype(items.size()));
        for (const auto& item : items)
            ids.insert(item->ID());
        return ids;
    }

    const QSet<QUuid> ids_;
};

} // namespace Velmora
