/*
 * Lets the user move assets between two grids, one for new assets and one for the upload queue.
 * Each grid has a label with its count and a button that moves its selection. A change of
 * selection updates the buttons, and a change of content updates the labels.
 */
#include "viewmodels/UploadVM.h"

#include "catalogue/Refs.h"
#include "grids/AssetGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

void ShowCount(const UploadVM::Side& side, Phrase format) {
    const int count = side.grid.ItemCount();
    side.label.SetText(Env::rsc(format, count, Util::PlurifyLabel(count, Phrase::Asset, Phrase::Assets, true)));
}

} // namespace

void UploadVM::OnLoad() {
    // The braces copy both sides into a temporary list. So the handlers capture only this, not
    // side, which is gone after the loop.
    for (const Side& side : {new_, queue_}) {
        side.grid.SetAllowMultiSelect(true);
        listeners_.push_back(side.grid.SelectionChanged.connect([this] { UpdateButtons(); }));
        listeners_.push_back(side.grid.Changed.connect([this] { UpdateLabels(); }));
    }
    listeners_.push_back(new_.move.Clicked.connect([this] {
        Dbs::Admin().CountUse(UIEvent::UploadMoveToQueue);
        Forget(AssetGrid::ExecQueueUpload(MakeSharedList(new_.grid.SelectedItems())));
    }));
    listeners_.push_back(queue_.move.Clicked.connect([this] {
        Dbs::Admin().CountUse(UIEvent::UploadMoveToNew);
        Forget(AssetGrid::ExecUnqueueUpload(MakeSharedList(queue_.grid.SelectedItems())));
    }));
    listeners_.push_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
    // Set the first state here, as no selection event may have come yet.
    UpdateButtons();
    Localize();
}

void UploadVM::Refresh() {
    UpdateLabels();
    new_.grid.UpdateContent();
    queue_.grid.UpdateContent();
}

void UploadVM::Localize() {
    new_.move.SetText(Env::rsc(Phrase::QueueForUpload));
    queue_.move.SetText(Env::rsc(Phrase::RemoveFromQueue));
    // The labels contain translated nouns, so they must be rebuilt after a change of language.
    // OnLoad also relies on this call for the first content.
    Refresh();
    new_.grid.LocalizeColumns();
    queue_.grid.LocalizeColumns();
}

void UploadVM::UpdateLabels() {
    ShowCount(new_, Phrase::UnqueuedItemCount);
    ShowCount(queue_, Phrase::ItemsInQueue);
}

void UploadVM::UpdateButtons() {
    // With three assets selected in new_ and none in queue_, only the button of new_ is enabled.
    for (const Side& side : {new_, queue_})
        side.move.SetEnabled(!side.grid.SelectedItems().empty());
}

} // namespace Velmora
