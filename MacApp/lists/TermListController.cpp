/*
 * Sets up the shared list controller for keywords, adds a type filter, and keeps the sales figures
 * of the keywords current: they are aggregated on load and again when the active batch changes,
 * until the section is unloaded.
 */
#include "lists/TermListController.h"

#include "operations/Macro_AggregateTermSales.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

TermListController::TermListController()
    : ListController(
          {.section = UISection::Terms,
           .view = ViewSectionID::Terms,
           .singular = Phrase::CountOfOneKeyword,
           .plural = Phrase::CountOfKeywords,
           .events = {AppEvent::TermListNotLoaded, AppEvent::TermListNotUnloaded, AppEvent::TermListNotRefreshed,
                      AppEvent::TermListNotRefreshed, AppEvent::TermListNotLocalized}}) {}

QWidget* TermListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<TermListTypeVM>(*Widgets().type, 2);
    return view;
}

void TermListController::OnLoad() {
    ListController::OnLoad();
    const auto aggregateSales = [] { Macros::AggregateTermSales().Aggregate(); };
    onActiveBatch_ = Dbs::Admin().ActiveBatchChanged.connect(aggregateSales);
    // The signal only reports later changes, so the first aggregation must be started directly.
    aggregateSales();
}

void TermListController::OnUnload() {
    // Disconnected first, so that a batch change during the base's unloading doesn't start another
    // aggregation.
    onActiveBatch_.disconnect();
    ListController::OnUnload();
}

} // namespace Velmora
