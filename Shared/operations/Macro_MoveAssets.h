#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

class Asset;
class Batch;

/// Moves assets to another batch. An asset that was uploaded stays in its batch, and a copy of it moves, with copies of
/// its files. Copying takes long for videos. After a cancellation, or if a file can't be copied, assets that need a
/// copy stay in their batch, and the others still move.
class Macro_MoveAssets final : public Macro {
public:
    using Assets = std::vector<std::shared_ptr<Asset>>;

    /// Raised at the start with the assets that will be moved.
    Event<const Assets&> Begun;
    /// Raised at the end. The first list has the assets of `Begun`, and the second one those that exist now. For an
    /// asset that was moved by copying it, this is the copy.
    Event<const Assets&, const Assets&> Ended;

    /// Moves the assets, and shows an alert if some could not be moved. Several moves can run at the same time.
    ///
    /// If the batch was created for this move, `batchToReactivateOnFailure` is the batch that was active until then. If
    /// no asset could be moved, the new batch is removed, and the other one becomes active again.
    Task<> MoveAsync(Assets assets, std::shared_ptr<Batch> batch, std::optional<QUuid> batchToReactivateOnFailure = {});

    /// Cancels all moves that are running.
    void Cancel() override { std::exchange(stop_, {}).request_stop(); }

    /// Shows an alert if assets were not moved because the program is quitting. MoveAsync itself shows all other
    /// failures.
    void ShowFailures();

private:
    std::stop_source stop_;
    qsizetype stoppedCount_ = 0;
};

} // namespace Velmora
