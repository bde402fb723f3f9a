#include "viewmodels/BatchFormVM.h"

#include "agency/Brief.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr BatchEventType EventTypes[] = {BatchEventType::News, BatchEventType::Entertainment, BatchEventType::Sports};

/// Returns a name with the type and today's date. If another batch has this name, adds a number.
QString DefaultName(BatchType type, const QUuid& batchID) {
    Batch unnamed;
    unnamed.Change([type](BatchFields& f) { f.Type = type; });
    QString name = unnamed.DefaultName();
    for (int number = 2; Dbs::Batches().HasName(name, batchID); ++number)
        name = QStringLiteral("%1 – %2").arg(unnamed.DefaultName(), QString::number(number));
    return name;
}

} // namespace

void BatchFormVM::OnLoad() {
    controls_.typeStatus.SetRevealError(true);
    controls_.type.Load();
    onType_ = controls_.type.SelectionChanged.connect([this] {
        Dbs::Admin().CountUse(UIEvent::BatchFormType);
        UpdateUI();
    });
    onID_ = controls_.briefOrEventID.Changed.connect([this] { UpdateUI(); });
    onSignedIn_ = Macros::AfterLogin().SignedIn.connect([this] {
        if (isNew_)
            controls_.type.ReadChosenTypeFromControl();
        controls_.type.Localize();
        UpdateUI();
    });
}

void BatchFormVM::OnUnload() {
    onType_.disconnect();
    onID_.disconnect();
    onSignedIn_.disconnect();
    controls_.type.Unload();
}

void BatchFormVM::ModelToView(const Batch& batch) {
    isNew_ = !Dbs::Batches().ContainsKey(batch.ID());
    id_ = batch.ID();
    name_ = batch.Name();
    Localize();
    controls_.type.ModelToView(batch.Type());
    controls_.name.SetSilentText(name_);
    controls_.fixedName.SetText(name_);
    controls_.note.SetSilentText(batch.Note());
    controls_.briefOrEventID.SetSilentText(batch.BriefOrEventID());
    isEditorial_ = batch.IsEditorial();
    hiddenID_ = isEditorial_ ? batch.Data().BriefID : batch.Data().EventID;
    // If an existing batch of editorial videos has no event type, select none. Otherwise the dialog's OK button would
    // store a type that the user hasn't chosen.
    const bool mayLackEventType = !isNew_ && batch.Type() == BatchType::EditorialVideo;
    controls_.eventType.SetSilentSelectedIndex(mayLackEventType ? int(batch.EventType())
                                                                : std::max(int(batch.EventType()), 0));

    const bool isLocked = batch.LockedToBrief();
    const auto brief = isLocked ? batch.Brief() : nullptr;
    const bool nameIsFixed = brief && !brief->AllowBatchNameChange();
    controls_.briefLabel.SetText(brief ? brief->TypeLongStr() : QString());
    controls_.name.SetVisible(!nameIsFixed);
    controls_.fixedName.SetVisible(nameIsFixed);
    controls_.briefLabel.SetVisible(nameIsFixed);
    controls_.type.SetEnabled(!isLocked);
    controls_.briefOrEventID.SetEnabled(!isLocked);
    controls_.briefOrEventIDOptional.SetVisible(!isLocked);
    UpdateUI();
}

void BatchFormVM::ViewToModel(Batch& batch, const Batch* shownBatch) const {
    const BatchType type = SelectedBatchType();
    const bool isEditorial = Batch::IsEditorialFromType(type);
    const QString name = controls_.name.Text().trimmed();
    const QString id = EventIDIsValid() ? GetEnteredBriefOrEventID() : QString();
    const int eventType = controls_.eventType.SelectedIndex();
    batch.Change([&](BatchFields& f) {
        const auto setField = [&]<typename T>(T BatchFields::* field, const std::type_identity_t<T>& entered) {
            if (!shownBatch || shownBatch->Data().*field != entered)
                f.*field = entered;
        };
        setField(&BatchFields::Type, type);
        setField(&BatchFields::Name, name.isEmpty() ? DefaultName(type, id_) : name);
        setField(&BatchFields::Note, controls_.note.Text().trimmed());
        setField(&BatchFields::EventID, isEditorial ? id : QString());
        setField(&BatchFields::BriefID, isEditorial ? QString() : id);
        setField(&BatchFields::EventType, type == BatchType::EditorialVideo
                                              ? Enum<BatchEventType>::CastOrDefault(eventType, BatchEventType::None)
                                              : BatchEventType::None);
    });
}

QString BatchFormVM::GetEnteredBriefOrEventID() const {
    return controls_.briefOrEventID.Text().trimmed();
}

bool BatchFormVM::EventIDIsValid() const {
    return Batch::BriefOrEventIDIsValid(GetEnteredBriefOrEventID());
}

QString BatchFormVM::SuggestedPanelTitle() const {
    return isNew_ ? Env::rsc(Phrase::CreateBatch) : Env::rsc(Phrase::Batch) % Literals::LabelSeparator % name_;
}

void BatchFormVM::Localize() {
    const QString optional = '(' % Env::rsc(Phrase::Optional) % ')';
    controls_.typeLabel.SetText(Env::rsc(Phrase::BatchTypeLabel) % Literals::LabelColon);
    controls_.nameLabel.SetText(Env::rsc(Phrase::Name) % Literals::LabelColon);
    controls_.noteLabel.SetText(Env::rsc(Phrase::NoteLabel) % Literals::LabelColon);
    controls_.eventTypeLabel.SetText(Env::rsc(Phrase::EventType) % Literals::LabelColon);
    controls_.noteOptional.SetText(optional);
    controls_.briefOrEventIDOptional.SetText(optional);
    controls_.eventType.Clear();
    for (const BatchEventType type : EventTypes)
        controls_.eventType.AddItem(Batch::EventTypeAsStr(type));
    controls_.type.Localize();
}

void BatchFormVM::UpdateUI() {
    const BatchType type = SelectedBatchType();
    const bool isEditorial = Batch::IsEditorialFromType(type);
    if (isEditorial != std::exchange(isEditorial_, isEditorial)) {
        const QString id = controls_.briefOrEventID.Text();
        controls_.briefOrEventID.SetSilentText(std::exchange(hiddenID_, id));
    }
    const bool isValid = EventIDIsValid();
    controls_.name.SetPlaceholder(DefaultName(type, id_));
    controls_.briefOrEventIDLabel.SetText(Env::rsc(isEditorial ? Phrase::EventID : Phrase::BriefID)
                                          % Literals::LabelColon);
    const QString error = isValid ? QString() : Env::rsc(isEditorial ? Phrase::EventIDInvalid : Phrase::BriefIDInvalid);
    controls_.eventIDStatus.SetError(error);
    controls_.eventIDStatus.SetRevealError(!isValid);
    controls_.briefOrEventIDError.SetText(error);
    controls_.briefOrEventIDError.SetVisible(!isValid);
    controls_.eventTypeLabel.SetVisible(type == BatchType::EditorialVideo);
    controls_.eventType.SetVisible(type == BatchType::EditorialVideo);
    Changed();
}

} // namespace Velmora
