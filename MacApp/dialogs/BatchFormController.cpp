/*
 * Connects the widgets of the batch dialog to their view-model. The constructor creates the
 * widgets, then the adapters that hold references to them, then the connections for closing, and
 * only then loads the view-model and hands it the batch.
 */
#include "dialogs/BatchFormController.h"

#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "interface/ui_BatchForm.h"

namespace Velmora {

// Members are initialized in the order of their declaration, so `batch` must stay last: it takes
// references to the adapters above it.
struct BatchFormController::Adapters {
    Ui::BatchForm& ui;
    WindowVM window;
    LabelVM errors{*ui.errors};
    ButtonVM move{*ui.move}, cancel{*ui.cancel}, ok{*ui.ok};
    BatchWindowVM batch{
        {.form = ui.fields->ViewModel(), .window = window, .errors = errors, .move = move, .cancel = cancel, .ok = ok}};

    Adapters(Ui::BatchForm& form, QDialog& dialog) : ui(form), window(dialog) {}
};

BatchFormController::BatchFormController(const std::shared_ptr<Batch>& batch, QWidget* parent)
    : DialogController(parent), ui_(std::make_unique<Ui::BatchForm>()) {
    ui_->setupUi(&Window());
    FitToContent();
    SetTabOrder(ui_->fields->TabStops() + QWidgetList{ui_->move, ui_->cancel, ui_->ok});

    adapters_ = std::make_unique<Adapters>(*ui_, Window());
    adapters_->errors.SetColor(ColorName::Error.toString());
    SetCancelButton(*ui_->cancel);
    CloseOn(adapters_->batch.Done);
    adapters_->batch.Load();
    adapters_->batch.ModelToView(batch);
    ui_->fields->FocusName();
}

BatchFormController::~BatchFormController() = default;

} // namespace Velmora
