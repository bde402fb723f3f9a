#pragma once

#include "runtime/Throttles.h"
#include "viewmodels/ChoiceVM.h"
#include "viewmodels/VM.h"

#include <QHash>

namespace Velmora {

/// The toolbar's controls for batches: a list that chooses the active batch, a button that shows the assets of all
/// batches, and a button for a new batch.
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
    /// The first item means that no batch is active, so that the assets of all batches are shown.
    ChoiceVM<QUuid> batches_;
    IButtonVM& showAllBatches_;
    /// The items show how many assets each batch has. An import changes these numbers many times, so the list is
    /// updated only after a pause.
    EventThrottler refreshThrottler_;
    Timer removalTimer_{[this] { RefreshBatches(); }};
    QHash<QUuid, int> shownAssetCounts_;
    /// The latest active batch for which the list had no item, because the filters of the batch list hide it.
    QUuid unlistedBatchID_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
