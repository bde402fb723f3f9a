#pragma once

#include "base/Task.h"

#include <QSet>
#include <QUuid>

#include <functional>

namespace Velmora {

class Asset;

/// The IDs of the assets that are being moved to another batch, or wait for that. Meanwhile they can't be queued, and
/// their batch can't be deleted.
inline QSet<QUuid>& MovingAssets() {
    static QSet<QUuid> ids;
    return ids;
}

/// True if a move to another batch makes a copy of the asset, and marks the original as deleted.
bool IsMovedByCopying(const Asset& asset);

/// Moves an asset to another batch and returns it. If the agency already has the asset, the function copies it with its
/// files, marks the original as deleted and returns the copy.
///
/// Returns null without moving the asset if the asset or the batch was deleted, or if the asset was submitted while its
/// files were copied. The same happens if `mustWait` returns true after copying.
///
/// Throws Exception if the files can't be copied, and TaskCancelled after a stop. Then the asset hasn't moved, and the
/// copied files are deleted.
Task<std::shared_ptr<Asset>> MoveAsset(QUuid assetID, QUuid batchID, std::stop_token stop = {},
                                       std::function<bool()> mustWait = {});

} // namespace Velmora
