/*
 * Lets the user move assets either to a new batch, with the fields of a batch form, or to an
 * existing one from a list. The list and the view-model need each other: the list asks the
 * view-model which batches to show, and the view-model gets the list as one of its controls. The
 * adapters therefore create the list first and the view-model afterwards. The selected tab is kept
 * between dialogs, and it also decides where the focus starts.
 */
#include "dialogs/MoveFormController.h"

#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "interface/ui_MoveForm.h"
#include "lists/CatalogueGrids.h"
#include "settings/ViewSections.h"
#include "viewmodels/MoveFormVM.h"

namespace Velmora {

struct MoveFormController::Adapters {
    Ui::MoveForm& ui;
    WindowVM window;
    TabContainerVM actionTabs{*ui.actionTabs};
    TabViewItemVM toNew{*ui.actionTabs, *ui.toNew}, toExisting{*ui.actionTabs, *ui.toExisting};
    LabelVM noTargetBatches{*ui.noTargetBatches}, moveCount{*ui.moveCount}, errors{*ui.errors};
    CheckBoxVM setBatchActive{*ui.setBatchActive};
    ButtonVM cancel{*ui.cancel}, ok{*ui.ok};
    /// Decides which batches the list shows. This view-model is created after the list, because its constructor needs
    /// the list.
    std::optional<MoveFormVM> form;
    // Both callbacks refer to this object, so the list must not outlive it. The second one clicks
    // OK, which does nothing while that button is disabled.
    BatchGridVM batches{*ui.batchGrid, ViewSectionID::MoveBatches, [this] { return BatchFilter(); },
                        [this] { ui.ok->click(); }};

    // By the time this body runs, all members exist, including `batches`, so the view-model can
    // safely take references to them.
    Adapters(Ui::MoveForm& widgets, QDialog& dialog) : ui(widgets), window(dialog) {
        form.emplace(MoveFormVM::Controls{.window = window,
                                          .source = ui.source->ViewModel(),
                                          .actionTabs = actionTabs,
                                          .toNew = toNew,
                                          .toExisting = toExisting,
                                          .batchForm = ui.fields->ViewModel(),
                                          .batchList = batches,
                                          .noTargetBatches = noTargetBatches,
                                          .moveCount = moveCount,
                                          .errors = errors,
                                          .setBatchActive = setBatchActive,
                                          .cancel = cancel,
                                          .ok = ok});
    }

    FilterData BatchFilter() const {
        FilterData filter;
        // Looks at `form` whenever a batch is tested, not when the filter is created. Until the
        // view-model exists, no batch passes; afterwards the same predicate asks the view-model.
        filter.BatchPredicate = [this](const Batch& batch) { return form && form->BatchMayShowInList(batch); };
        return filter;
    }
};

namespace {

/// The tab that was open when this dialog closed. The next dialog opens it again.
int lastTab = 0;

} // namespace

MoveFormController::MoveFormController(const MoveFormVM::Assets& assets, QWidget* parent)
    : DialogController(parent), ui_(std::make_unique<Ui::MoveForm>()) {
    ui_->setupUi(&Window());
    // The tab is selected before the adapters are created, so they start with the right one.
    ui_->actionTabs->setCurrentIndex(lastTab);
    SetTabOrder(QWidgetList{ui_->actionTabs->tabBar()} + ui_->fields->TabStops()
                + QWidgetList{ui_->batchGrid, ui_->setBatchActive, ui_->cancel, ui_->ok});

    adapters_ = std::make_unique<Adapters>(*ui_, Window());
    SetCancelButton(*ui_->cancel);
    CloseOn(adapters_->form->Done);
    adapters_->form->Load();
    adapters_->form->ModelToView(assets);
    // This dialog doesn't call FitToContent, so the user can resize it. RunModal makes this size
    // smaller if the screen has less room.
    Window().resize(720, 560);
    if (lastTab == 0)
        ui_->fields->FocusName();
    else
        ui_->batchGrid->setFocus();
}

// The widgets and adapters still exist while this body runs, so the tab can be read and the
// view-model unloaded. The tab is remembered after Cancel too.
MoveFormController::~MoveFormController() {
    lastTab = ui_->actionTabs->currentIndex();
    adapters_->form->Unload();
}

} // namespace Velmora
