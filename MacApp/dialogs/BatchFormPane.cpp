/*
 * Builds the fields of a batch as a reusable widget and puts adapters between these fields and the
 * form's view-model. The pane owns the widgets, the adapters and the view-model, and a surrounding
 * dialog reaches them through ViewModel, TabStops and FocusName. The dialog itself loads the
 * view-model, because the pane never does.
 */
#include "dialogs/BatchFormPane.h"

#include "controls/DropDownVM.h"
#include "controls/FieldStatusVM.h"
#include "controls/ImageViewVM.h"
#include "controls/LabelVM.h"
#include "controls/SegmentsVMs.h"
#include "controls/TextFieldVM.h"
#include "controls/TextViewVM.h"
#include "interface/ui_BatchFields.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

// There are three layers, and each refers to the one before it: adapters for single widgets, then
// `types`, then `form`. Since C++ initializes members in the order of their declaration, moving
// `form` or `types` up would let them bind to adapters that don't exist yet.
struct BatchFormPane::Adapters {
    explicit Adapters(Ui::BatchFields& ui)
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
          exclusive(*ui.exclusive),
          typeStatus(*ui.typeStatus, *ui.type),
          idStatus(*ui.eventIDStatus, *ui.briefOrEventID),
          name(*ui.name),
          id(*ui.briefOrEventID),
          eventType(*ui.eventType),
          note(*ui.note) {}

    SegmentsSingleVM type;
    LabelVM selectedType, selectedRights, typeLabel, nameLabel, fixedName, briefLabel, idLabel, idOptional, idError,
        eventTypeLabel, noteLabel, noteOptional;
    ImageViewVM exclusive;
    // Each status adapter gets two widgets: the status itself and the field that it belongs to.
    FieldStatusVM typeStatus, idStatus;
    TextFieldVM name, id;
    DropDownVM eventType;
    TextViewVM note;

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
};

BatchFormPane::BatchFormPane(QWidget* parent) : QWidget(parent), ui_(std::make_unique<Ui::BatchFields>()) {
    ui_->setupUi(this);
    ui_->type->SetSegmentCount(4);
    ui_->type->SetImage(0, QStringLiteral("TypeCreativeStill"));
    ui_->type->SetImage(1, QStringLiteral("TypeEditorialStill"));
    ui_->type->SetImage(2, QStringLiteral("TypeCreativeVideo"));
    // This direct call gives segment 3 its first image. The connection below only replaces it at a
    // later sign-in, so without this call the segment would have no image until then.
    UpdateIconOfFourthBatchType();
    // The fourth type depends on the account's site, which isn't known before the first sign-in.
    onSignedIn_ = Macros::AfterLogin().SignedIn.connect([this] { UpdateIconOfFourthBatchType(); });
    ui_->exclusive->SetImage(NSImage::Named(QStringLiteral("ImgCrown"), NSImage::Color::Accent));
    // The adapters dereference the widget pointers in `ui_`, which are only valid after setupUi.
    adapters_ = std::make_unique<Adapters>(*ui_);
    adapters_->idError.SetColor(ColorName::Error.toString());
}

BatchFormPane::~BatchFormPane() = default;

// Reads the domain anew at each call, so the icon can change while the pane exists. Segments 0 to
// 2 keep the images from the constructor.
void BatchFormPane::UpdateIconOfFourthBatchType() {
    ui_->type->SetImage(3, Dbs::Admin().DomainIsQUARRIN() ? QStringLiteral("TypeEditorialVideo")
                                                          : QStringLiteral("TypeCreativeIllustration"));
}

// The reference points into `adapters_`, so it is valid only as long as this pane. A dialog that
// keeps it must not outlive the pane's widgets.
BatchFormVM& BatchFormPane::ViewModel() {
    return adapters_->form;
}

QWidgetList BatchFormPane::TabStops() const {
    return {ui_->type, ui_->name, ui_->briefOrEventID, ui_->eventType, ui_->note};
}

void BatchFormPane::FocusName() {
    ui_->name->setFocus();
}

} // namespace Velmora
