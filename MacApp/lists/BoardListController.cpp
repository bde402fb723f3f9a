#include "lists/BoardListController.h"

#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

BoardListController::BoardListController()
    : ListController(
          {.section = UISection::Boards,
           .view = ViewSectionID::Boards,
           .singular = Phrase::CountOfOneBoard,
           .plural = Phrase::CountOfBoards,
           .events = {AppEvent::BoardListNotLoaded, AppEvent::BoardListNotUnloaded, AppEvent::BoardListNotRefreshed,
                      AppEvent::BoardViewNotChanged, AppEvent::BoardListNotRetitled}}) {}

QWidget* BoardListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<BoardListTypeVM>(*Outlets().type, 2);
    AddViews<BoardViewSelectorVM>(2, UIEvent::BoardView);
    return view;
}

} // namespace Velmora
