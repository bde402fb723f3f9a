#include "dialogs/BatchFormController.h"

#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/DropDownVM.h"
#include "controls/LabelVM.h"
#include "controls/SegmentsVMs.h"
#include "controls/TextFieldVM.h"
#include "controls/TextViewVM.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "ui_BatchForm.h"

namespace Velmora {

struct BatchFormController::Adapters {
    Adapters(Ui::BatchForm& ui, QDialog& dialog)
        : type(*ui.type),
          selectedType(*ui.selectedType),
          typeLabel(*ui.typeLabel),
          nameLabel(*ui.nameLabel),
          fixedName(*ui.fixedName),
          briefLabel(*ui.briefLabel),
          idLabel(*ui.briefOrEventIDLabel),
          idOptional(*ui.briefOrEventIDOptional),
          idError(*ui.briefOrEventIDError),
          eventTypeLabel(*ui.eventTypeLabel),
          noteLabel(*ui.noteLabel),
          noteOptional(*ui.noteOptional),
          errors(*ui.errors),
          name(*ui.name),
          id(*ui.briefOrEventID),
          eventType(*ui.eventType),
          note(*ui.note),
          window(dialog),
          cancel(*ui.cancel),
          ok(*ui.ok) {}

    SegmentsSingleVM type;
    LabelVM selectedType, typeLabel, nameLabel, fixedName, briefLabel, idLabel, idOptional, idError, eventTypeLabel,
        noteLabel, noteOptional, errors;
    TextFieldVM name, id;
    DropDownVM eventType;
    TextViewVM note;
    WindowVM window;
    ButtonVM cancel, ok;

    BatchTypeVM types{type, selectedType};
    BatchFormVM form{{.type = types,
                      .typeLabel = typeLabel,
                      .nameLabel = nameLabel,
                      .name = name,
                      .fixedName = fixedName,
                      .briefLabel = briefLabel,
                      .briefOrEventIDLabel = idLabel,
                      .briefOrEventID = id,
                      .briefOrEventIDOptional = idOptional,
                      .briefOrEventIDError = idError,
                      .eventTypeLabel = eventTypeLabel,
                      .eventType = eventType,
                      .noteLabel = noteLabel,
                      .note = note,
                      .noteOptional = noteOptional}};
    BatchWindowVM batch{{.form = form, .window = window, .errors = errors, .cancel = cancel, .ok = ok}};
};

BatchFormController::BatchFormController(const std::shared_ptr<Batch>& batch, QWidget* parent)
    : DialogController(parent), ui_(std::make_unique<Ui::BatchForm>()) {
    ui_->setupUi(&Window());
    FitToContent();
    ui_->type->SetSegmentCount(4);
    ui_->type->SetImage(0, QStringLiteral("TypeCreativeStill"));
    ui_->type->SetImage(1, QStringLiteral("TypeEditorialStill"));
    ui_->type->SetImage(2, QStringLiteral("TypeCreativeVideo"));
    ui_->type->SetImage(3, Dbs::Admin().DomainIsQUARRIN() ? QStringLiteral("TypeEditorialVideo")
                                                          : QStringLiteral("TypeCreativeIllustration"));

    adapters_ = std::make_unique<Adapters>(*ui_, Window());
    adapters_->errors.SetColor(ColorName::Error.toString());
    adapters_->idError.SetColor(ColorName::Error.toString());
    CancelOn(ui_->cancel->Activated);
    CloseOn(adapters_->batch.Done);
    adapters_->batch.Load();
    adapters_->batch.ModelToView(batch);
    ui_->name->setFocus();
}

BatchFormController::~BatchFormController() = default;

} // namespace Velmora
