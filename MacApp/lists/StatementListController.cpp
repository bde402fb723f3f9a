/*
 * Sets up the shared list controller for statements and adds two buttons with a view-model of
 * their own. MakeView creates the widgets and their view-models, and OnLoad and OnUnload then
 * extend the base's steps to the buttons.
 */
#include "lists/StatementListController.h"

#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

StatementListController::StatementListController()
    : ListController({.section = UISection::Statements,
                      .view = ViewSectionID::Statements,
                      .singular = Phrase::CountOfOneStatement,
                      .plural = Phrase::CountOfStatements,
                      .events = {AppEvent::StatementListNotRefreshed, AppEvent::StatementListNotUnloaded,
                                 AppEvent::StatementListNotRefreshed, AppEvent::StatementListNotRefreshed,
                                 AppEvent::StatementListNotLocalized}}) {}

QWidget* StatementListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<StatementListTypeVM>(*Widgets().type, 2);
    auto* help = new NSButton;
    auto* import = new NSButton;
    AddButtons({help, import});
    // The wrappers need the widgets above, and the view-model below needs both wrappers, so this
    // order is fixed.
    help_ = std::make_unique<ButtonVM>(*help);
    import_ = std::make_unique<ButtonVM>(*import);
    buttonsVM_ = std::make_unique<StatementsVM>(*help_, *import_);
    return view;
}

void StatementListController::OnLoad() {
    ListController::OnLoad();
    // This pointer is set in MakeView, which must therefore have run before.
    buttonsVM_->Load();
}

void StatementListController::OnUnload() {
    ListController::OnUnload();
    buttonsVM_->Unload();
}

} // namespace Velmora
