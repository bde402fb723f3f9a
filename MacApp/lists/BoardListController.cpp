/*
 * Sets up the common list controller for boards: the constructor passes the section, phrases and
 * events, and MakeView adds a type filter and a view selector to the widgets once the base class
 * has made the view.
 */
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
                      AppEvent::BoardViewNotChanged, AppEvent::BoardListNotLocalized}}) {}

QWidget* BoardListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<BoardListTypeVM>(*Widgets().type, 2);
    AddViewSelector<BoardViewSelectorVM>(2, UIEvent::BoardView);
    return view;
}

} // namespace Velmora
