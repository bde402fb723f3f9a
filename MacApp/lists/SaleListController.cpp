#include "lists/SaleListController.h"

#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

SaleListController::SaleListController()
    : ListController(
          {.section = UISection::Sales,
           .view = ViewSectionID::Sales,
           .singular = Phrase::CountOfOneSale,
           .plural = Phrase::CountOfSales,
           .events = {AppEvent::SaleListNotRefreshed, AppEvent::SaleListNotUnloaded, AppEvent::SaleListNotRefreshed,
                      AppEvent::SaleListNotRefreshed, AppEvent::SaleListNotLocalized}}) {}

QWidget* SaleListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<SaleListTypeVM>(*Widgets().status, 2);
    AddFilter<SaleListAssetTypeVM>(*Widgets().type, 4);
    SetMediaTypeIcons(*Widgets().type);
    return view;
}

bool SaleListController::KeyDown(const QKeyEvent& event) {
    using enum SaleGridCommand;
    // The command Delete only shows a message that says why sales can't be deleted. So the context menu doesn't contain
    // it, and its keys are added here.
    return List()->KeyDown(event,
                           {{Qt::Key_Backspace, Qt::NoModifier, Delete}, {Qt::Key_Delete, Qt::NoModifier, Delete}});
}

} // namespace Velmora
