#include "lists/StatementListController.h"

namespace Velmora {

StatementListController::StatementListController()
    : ListController({.section = UISection::Statements,
                      .view = ViewSectionID::Statements,
                      .singular = 525,
                      .plural = 525,
                      .events = {AppEvent::StatementListNotRefreshed, AppEvent::StatementListNotUnloaded,
                                 AppEvent::StatementListNotRefreshed, AppEvent::StatementListNotRefreshed,
                                 AppEvent::StatementListNotRetitled}}) {}

QWidget* StatementListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<StatementListTypeVM>(*Outlets().type, 2);
    return view;
}

bool StatementListController::KeyDown(const QKeyEvent& event) {
    using enum StatementGridCommand;
    return List()->KeyDown(event, {{Qt::Key_Backspace, Qt::NoModifier, Delete},
                                   {Qt::Key_Delete, Qt::NoModifier, Delete},
                                   {Qt::Key_C, Qt::ControlModifier, Copy}});
}

} // namespace Velmora
