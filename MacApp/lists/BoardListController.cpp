#include "lists/BoardListController.h"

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

bool BoardListController::KeyDown(const QKeyEvent& event) {
    using enum BoardGridCommand;
    return List()->KeyDown(event, {{Qt::Key_Backspace, Qt::NoModifier, Delete},
                                   {Qt::Key_Delete, Qt::NoModifier, Delete},
                                   {Qt::Key_C, Qt::ControlModifier, Copy},
                                   {Qt::Key_B, Qt::ControlModifier, ViewOnSite}});
}

} // namespace Velmora
