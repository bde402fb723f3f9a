#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

class Asset;
class Batch;

/// Moves assets to another batch. What the portal has is copied with its files, which may be long videos. A stop, or a
/// file that can't be copied, leaves those where they are that would need a copy, and the others still go.
class Macro_MoveAssets final : public Macro {
public:
    using Assets = std::vector<std::shared_ptr<Asset>>;

    /// Those that are to go.
    Event<const Assets&> Begun;
    /// The same, and as they are now: those that have moved in their new batch, the others where they were.
    Event<const Assets&, const Assets&> Ended;

    /// Tells the user what could not be copied. Several moves may be under way. A batch that was made for this one
    /// names the batch that was active before: when none of the assets could go there, it is taken away again.
    Task<> MoveAsync(Assets assets, std::shared_ptr<Batch> batch, std::optional<QUuid> activeBefore = {});

    /// Reaches all of them.
    void Cancel() override { std::exchange(stop_, {}).request_stop(); }

    /// Tells the user how many assets stay where they are since the program ends.
    void ShowFailures();

private:
    std::stop_source stop_;
    qsizetype stoppedCount_ = 0;
};

} // namespace Velmora
