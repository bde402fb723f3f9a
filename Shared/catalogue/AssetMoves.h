#pragma once

#include "base/Task.h"

#include <QSet>
#include <QUuid>

#include <functional>

namespace Velmora {

class Asset;

/// The assets that are yet to leave their batch. Until then it can't be deleted, and they can't be queued.
inline QSet<QUuid>& MovingAssets() {
    static QSet<QUuid> ids;
    return ids;
}

/// True if a move leaves the asset behind, deleted, and puts a new one into the other batch.
bool LeavesRecordBehind(const Asset& asset);

/// Moves an asset of the catalogue to another batch, and returns it as it is there. One that the agency has already
/// stays behind, deleted, and a new one with copies of its files takes its place. None when it had to stay, since the
/// asset or the batch has gone, or it was submitted or held back while its files were copied.
///
/// Throws Exception when its files can't be copied, and TaskCancelled when that was stopped. It has not moved then, and
/// no copy is left.
Task<std::shared_ptr<Asset>> MoveAsset(QUuid assetID, QUuid batchID, std::stop_token stop = {},
                                       std::function<bool()> mustWait = {});

} // namespace Velmora
