/*
 * Keeps the selection in the list of batches and the active batch in step, in both directions. A
 * selection by the user sets the active batch, and ActiveBatchChanged leads back to
 * SelectActiveBatch, which does nothing if that batch is already the selected item. The connection
 * exists only between OnLoad and OnUnload.
 */
#include "lists/BatchListController.h"

#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

BatchListController::BatchListController()
    : ListController(
          {.section = UISection::Batches,
           .view = ViewSectionID::Batches,
           .singular = Phrase::CountOfOneBatch,
           .plural = Phrase::CountOfBatches,
           .events = {AppEvent::BatchListNotLoaded, AppEvent::BatchListNotUnloaded, AppEvent::BatchListNotRefreshed,
                      AppEvent::BatchViewNotChanged, AppEvent::BatchListNotLocalized}}) {}

QWidget* BatchListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<BatchListStatusVM>(*Widgets().status, 3);
    AddFilter<BatchListTypeVM>(*Widgets().type, 4);
    SetMediaTypeIcons(*Widgets().type);
    AddViewSelector<BatchViewSelectorVM>(3, UIEvent::BatchView);
    return view;
}

void BatchListController::OnLoad() {
    ListController::OnLoad();
    onActiveBatch_ = Dbs::Admin().ActiveBatchChanged.connect([this] { SelectActiveBatch(); });
}

void BatchListController::OnUnload() {
    // Disconnect first, so that a change of the active batch can't select anything while the base
    // class unloads the list.
    onActiveBatch_.disconnect();
    ListController::OnUnload();
}

void BatchListController::SelectActiveBatch() {
    if (!List())
        return;
    const auto active = Dbs::Admin().ActiveBatch();
    if (!active)
        List()->SelectNothing();
    else if (List()->SelectedItem() != active)
        List()->SelectItem(active);
}

void BatchListController::OnSelectionChanged() {
    // Only the user's own selection changes the active batch. A search may also change what is selected. If that
    // changed the active batch, new files could go to the wrong one.
    const auto selected = List()->SelectedItems();
    if (!List()->WasSelectedByUser()) {
        // If batch A is active and a search leaves only B selected, A is selected again. If A is
        // still among the selected batches, the selection stays.
        if (!std::ranges::count(selected, Dbs::Admin().ActiveBatch()))
            SelectActiveBatch();
    } else if (!selected.empty()) {
        // Of several selected batches, the first becomes active. An empty selection keeps the
        // active batch.
        Dbs::Admin().SetActiveBatch(selected.front());
    }
}

} // namespace Velmora
