/*
 * Builds the dialog for one release and hands its widgets to a view-model, which does the editing.
 * The constructor creates the form, fixes its layout and tab order, wraps the widgets in adapters,
 * and then loads the view-model and passes it the release. The dialog closes when the view-model
 * signals Done. The class itself has no code that stores the release.
 */
#include "dialogs/ReleaseFormController.h"

#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/DateVMs.h"
#include "controls/DropDownVM.h"
#include "controls/FieldStatusVM.h"
#include "controls/ImageViewVM.h"
#include "controls/LabelVM.h"
#include "controls/SegmentsVMs.h"
#include "controls/TextFieldVM.h"
#include "interface/ui_ReleaseForm.h"
#include "viewmodels/ReleaseFormVM.h"

namespace Velmora {

// The adapters are plain members, and the view-model at the end refers to them. So they must be
// declared before it, and the object must stay at one address, which the unique_ptr in the
// controller ensures.
struct ReleaseFormController::Adapters {
    // The form must already be set up, because the member initializers dereference its widgets.
    Adapters(Ui::ReleaseForm& widgets, QDialog& dialog) : ui(widgets), window(dialog) {}

    Ui::ReleaseForm& ui;
    WindowVM window;
    ImageViewVM previewImage{*ui.previewImage};
    LabelVM nameLabel{*ui.nameLabel}, typeLabel{*ui.typeLabel}, genderLabel{*ui.genderLabel},
        ethnicitiesLabel{*ui.ethnicitiesLabel}, birthDateLabel{*ui.birthDateLabel}, enhancedLabel{*ui.enhancedLabel},
        consequence{*ui.consequence};
    TextFieldVM name{*ui.name};
    SegmentsSingleVM type{*ui.type}, enhanced{*ui.enhanced};
    DropDownVM gender{*ui.gender}, ethnicities{*ui.ethnicities};
    DateExtVM birthDate{*ui.birthDate, *ui.birthDateInfo};
    // The date has a second widget, birthDateInfo, which is passed as a pointer. The other status
    // has no such widget and omits the argument.
    FieldStatusVM birthDateStatus{*ui.birthDateStatus, *ui.birthDate, ui.birthDateInfo},
        enhancedStatus{*ui.enhancedStatus, *ui.enhanced};
    ButtonVM enhancedHelp{*ui.enhancedHelp}, cancel{*ui.cancel}, ok{*ui.ok};

    // Declared last, so it is destroyed first, while all adapters still exist.
    ReleaseFormVM form{{.window = window,
                        .previewImage = previewImage,
                        .nameLabel = nameLabel,
                        .name = name,
                        .typeLabel = typeLabel,
                        .type = type,
                        .genderLabel = genderLabel,
                        .gender = gender,
                        .ethnicitiesLabel = ethnicitiesLabel,
                        .ethnicities = ethnicities,
                        .birthDateLabel = birthDateLabel,
                        .birthDate = birthDate,
                        .birthDateStatus = birthDateStatus,
                        .enhancedLabel = enhancedLabel,
                        .enhanced = enhanced,
                        .enhancedStatus = enhancedStatus,
                        .enhancedHelp = enhancedHelp,
                        .consequence = consequence,
                        .cancel = cancel,
                        .ok = ok}};
};

ReleaseFormController::ReleaseFormController(const std::shared_ptr<Release>& release, QWidget* parent)
    : DialogController(parent), ui_(std::make_unique<Ui::ReleaseForm>()) {
    ui_->setupUi(&Window());
    ui_->type->SetSegmentCount(2);
    ui_->enhanced->SetSegmentCount(2);
    // If the user enlarges the window, give all the space to the document, so that it is easier to read.
    ui_->mainSplitter->setStretchFactor(1, 1);
    // The first part starts with 520 and the second with 400. If the splitter then gets 200 pixels
    // wider, the second part grows to 600 and the first keeps its 520.
    ui_->mainSplitter->setSizes({520, 400});
    // Sets the order explicitly, so that it doesn't depend on the order in which setupUi created
    // the widgets.
    SetTabOrder({ui_->name, ui_->type, ui_->gender, ui_->ethnicities, ui_->birthDate, ui_->enhanced, ui_->enhancedHelp,
                 ui_->cancel, ui_->ok});

    adapters_ = std::make_unique<Adapters>(*ui_, Window());
    SetCancelButton(*ui_->cancel);
    CloseOn(adapters_->form.Done);
    adapters_->form.Load();
    adapters_->form.ModelToView(release);
    // Lets the user start typing in the first field of the tab order.
    ui_->name->setFocus();
}

// Defined here, where Adapters and Ui::ReleaseForm are complete types, as unique_ptr needs for
// deleting them.
ReleaseFormController::~ReleaseFormController() = default;

} // namespace Velmora
