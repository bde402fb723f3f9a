#pragma once

#include "runtime/Throttles.h"
#include "viewmodels/ChoiceVM.h"
#include "viewmodels/VM.h"

#include <QHash>

namespace Velmora {

/// The toolbar's commands for batches: the chooser of the active one, the way back to all of them, and a new one.
class MainToolbarVM final : public VM {
public:
    MainToolbarVM(IButtonVM& createBatch, IChoiceVM& batches, IButtonVM& showAllBatches);

    void Localize();

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void RefreshBatches();
    void ShowActiveBatch();
    void OnBatchChosen();

    IButtonVM& createBatch_;
    /// The first item stands for all batches.
    ChoiceVM<QUuid> batches_;
    IButtonVM& showAllBatches_;
    /// Each shows how many assets it has, and an import adds many.
    EventThrottler refreshThrottler_;
    Timer removalTimer_{[this] { RefreshBatches(); }};
    QHash<QUuid, int> shownAssetCounts_;
    /// The active batch that was last shown without an item of its own.
    QUuid unlistedBatchID_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
