#pragma once

#include <QSet>
#include <QUuid>

#include <memory>
#include <vector>

namespace Velmora {

class Asset;

/// Marks assets while a dialog is open in which the user replaces their file, adds releases, pastes metadata or deletes
/// them, and until that is done. Meanwhile they can't be added to the upload queue, no step of their upload starts, and
/// running steps wait before they finish.
class PendingUserDecision {
public:
    explicit PendingUserDecision(const QUuid& assetID) : PendingUserDecision(QSet{assetID}) {}

    /// Marks these assets, or all assets of these batches. Pass those outside the upload queue, too: while the user
    /// replaces the file of a queued asset, the asset is out of the queue, and returns there by itself.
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
