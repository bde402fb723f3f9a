#pragma once

#include <QSet>
#include <QUuid>

#include <memory>
#include <vector>

namespace Velmora {

class Asset;

/// Keeps assets from being uploaded or submitted while the user is deciding something about them. Create an object
/// before you open a dialog in which the user can replace an asset's file, add releases, paste metadata or delete
/// assets. Destroy it when that is done. Meanwhile, the assets can't be added to the upload queue, and no step of their
/// upload starts. A step that is already running may still send files, but doesn't submit the asset.
class PendingUserDecision {
public:
    explicit PendingUserDecision(const QUuid& assetID) : PendingUserDecision(QSet{assetID}) {}

    /// Keeps these assets, or all assets of these batches, from being uploaded.
    template <typename Item>
    explicit PendingUserDecision(const std::vector<std::shared_ptr<Item>>& items)
        : PendingUserDecision(CollectIDs(items)) {}

    ~PendingUserDecision();
    Q_DISABLE_COPY_MOVE(PendingUserDecision)

    static bool BlocksUploadOf(const Asset& asset);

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
