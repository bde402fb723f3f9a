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
    void SelectActiveBatchInDropDown();
    void OnBatchChosen();

    IButtonVM& createBatch_;
    /// The first item means that no batch is active, so that the assets of all batches are shown.
    ChoiceVM<QUuid> batches_;
    IButtonVM& showAllBatches_;
    /// Updates the list of batches a moment after the last change. The items show how many assets each batch has, and
    /// an import changes these numbers many times.
    EventThrottler refreshThrottler_;
    /// Updates the list of batches once after all changes that were made in a row, such as the new batches of a sync.
    Timer refreshTimer_{[this] { RefreshBatches(); }};
    QHash<QUuid, int> shownAssetCounts_;
    /// The last active batch that was missing in the toolbar's list, because filters hid it. OnBatchChosen activates it
    /// again if the user has typed letters into the list that match no batch.
    QUuid unlistedBatchID_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
