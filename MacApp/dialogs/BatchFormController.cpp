#include "dialogs/BatchFormController.h"

#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/DropDownVM.h"
#include "controls/FieldStatusVM.h"
#include "controls/ImageViewVM.h"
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
          selectedRights(*ui.selectedRights),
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
          exclusive(*ui.exclusive),
          typeStatus(*ui.typeStatus),
          idStatus(*ui.eventIDStatus),
          name(*ui.name),
          id(*ui.briefOrEventID),
          eventType(*ui.eventType),
          note(*ui.note),
          window(dialog),
          cancel(*ui.cancel),
          ok(*ui.ok) {}

    SegmentsSingleVM type;
    LabelVM selectedType, selectedRights, typeLabel, nameLabel, fixedName, briefLabel, idLabel, idOptional, idError,
        eventTypeLabel, noteLabel, noteOptional, errors;
    ImageViewVM exclusive;
    FieldStatusVM typeStatus, idStatus;
    TextFieldVM name, id;
    DropDownVM eventType;
    TextViewVM note;
    WindowVM window;
    ButtonVM cancel, ok;

    BatchTypeVM types{
        {.typeSelect = type, .selectedType = selectedType, .selectedRights = selectedRights, .exclusive = exclusive}};
    BatchFormVM form{{.type = types,
                      .typeLabel = typeLabel,
                      .typeStatus = typeStatus,
                      .nameLabel = nameLabel,
                      .name = name,
                      .fixedName = fixedName,
                      .briefLabel = briefLabel,
                      .briefOrEventIDLabel = idLabel,
                      .briefOrEventID = id,
                      .briefOrEventIDOptional = idOptional,
                      .briefOrEventIDError = idError,
                      .eventIDStatus = idStatus,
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
    ui_->exclusive->SetImage(NSImage::Named(QStringLiteral("ImgCrown"), NSImage::Ink::Accent));
    ChainFocus({ui_->type, ui_->name, ui_->briefOrEventID, ui_->eventType, ui_->note, ui_->cancel, ui_->ok});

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
