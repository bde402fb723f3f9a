/*
 * Copies a release into the controls of a dialog and, on OK, writes the controls into a copy of
 * the stored release. ModelToView must run first, because it sets the release whose ID OnOkClicked
 * looks up. It fills the controls with the silent setters and then updates visibility and errors
 * itself. Later, the signals connected in OnLoad do this. Choices are read as indexes and
 * converted to enums, with a default for an index that fits no value.
 */
#include "viewmodels/ReleaseFormVM.h"

#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Ethnicity.h"
#include "submission/Releases.h"

namespace Velmora {

void ReleaseFormVM::OnLoad() {
    for (auto* status : {&controls_.birthDateStatus, &controls_.enhancedStatus}) {
        status->SetRevealError(true);
        status->SetObliged(true);
    }
    // The type decides both which controls are visible and which errors apply, so it needs both
    // updates. The other inputs affect only the errors.
    listeners_.push_back(controls_.type.SelectionChanged.connect([this] {
        SetVisibleStates();
        ShowErrors();
    }));
    listeners_.push_back(controls_.enhanced.SelectionChanged.connect([this] { ShowErrors(); }));
    listeners_.push_back(controls_.birthDate.Changed.connect([this] { ShowErrors(); }));
    listeners_.push_back(controls_.enhancedHelp.Clicked.connect([] {
        Dbs::Admin().CountUse(UIEvent::ReleaseHelp);
        Env::Platform().ShowInBrowser(Deployment::Current().pages.Help + "#digitally-enhanced");
    }));
    listeners_.push_back(controls_.ok.Clicked.connect([this] { OnOkClicked(); }));
}

void ReleaseFormVM::Localize() {
    controls_.window.SetText(Env::rsc(Phrase::EditRelease));
    controls_.cancel.SetText(Env::rsc(Phrase::Cancel));
    controls_.ok.SetText(Env::rsc(Phrase::OK));
    controls_.enhancedHelp.SetText(Env::rsc(Phrase::MoreInformation));
    controls_.consequence.SetText(Env::rsc(Phrase::EditReleaseConsequence));
    const std::pair<ILabelVM&, Phrase> captions[] = {
        {controls_.nameLabel, Phrase::Name},
        {controls_.typeLabel, Phrase::TypeLabel},
        {controls_.genderLabel, Phrase::Gender},
        {controls_.ethnicitiesLabel, Phrase::Ethnicity},
        {controls_.birthDateLabel, Phrase::DateOfBirth},
        {controls_.enhancedLabel, Phrase::DigitallyEnhanced},
    };
    for (const auto& [label, phrase] : captions)
        label.SetText(Env::rsc(phrase) + Literals::LabelColon.toString());

    // The index of each item must equal the value of its enum, because the selected index is converted to this enum.
    for (const int segment : {0, 1}) {
        controls_.type.SetText(segment, Release::TypeAsStr(ReleaseType(segment)));
        controls_.enhanced.SetText(segment, Release::EnhancedAsStr(ReleaseEnhanced(segment)));
    }
    // Clear the list first. Localize runs at each ModelToView, and would otherwise append the same
    // items again.
    controls_.gender.Clear();
    // NotGiven gets no item. ViewToModel falls back to it if the selected index fits no gender.
    for (const auto& [gender, name] : EnumMembers<ReleaseGender>)
        if (gender != ReleaseGender::NotGiven)
            controls_.gender.AddItem(Release::GenderAsStr(gender));
    controls_.ethnicities.Clear();
    for (const QString& name : Ethnicity::UINames())
        controls_.ethnicities.AddItem(name);
}

void ReleaseFormVM::ModelToView(std::shared_ptr<const Release> release) {
    Localize();
    release_ = std::move(release);
    const ReleaseFields& f = release_->Data();
    shownEthnicityIndex_ = f.Ethnicities.empty() ? -1 : Ethnicity::GetChoiceIndex(f.Ethnicities.front());
    controls_.name.SetSilentText(f.Name);
    controls_.type.SetSilentSelectedIndex(int(f.Type));
    controls_.gender.SetSilentSelectedIndex(int(f.Gender));
    controls_.ethnicities.SetSilentSelectedIndex(shownEthnicityIndex_);
    controls_.birthDate.SetSilentValue(f.BirthDate);
    controls_.enhanced.SetSilentSelectedIndex(int(f.Enhanced));
    controls_.previewImage.SetPath(release_->GetImagePath(ImgSize::Release));
    controls_.consequence.SetVisible(Dbs::Releases().IsUsedAtAgency(release_->ID()));
    SetVisibleStates();
    ShowErrors();
}

// An index that fits no type counts as Model, so the controls about the model are then shown and
// their values stored.
ReleaseType ReleaseFormVM::SelectedType() const {
    return Enum<ReleaseType>::CastOrDefault(controls_.type.SelectedIndex(), ReleaseType::Model);
}

// Without a valid selection the result is NotAnswered, so no answer is stored that the user didn't
// give.
ReleaseEnhanced ReleaseFormVM::GetDigitalEnhancementAnswer() const {
    return Enum<ReleaseEnhanced>::CastOrDefault(controls_.enhanced.SelectedIndex(), ReleaseEnhanced::NotAnswered);
}

// Hiding the controls doesn't clear them. If the user switches to another type and back, the
// entries are still there. ViewToModel drops them only on OK.
void ReleaseFormVM::SetVisibleStates() {
    const auto& c = controls_;
    for (auto* control : std::initializer_list<IControlVM*>{
             &c.genderLabel, &c.gender, &c.ethnicitiesLabel, &c.ethnicities, &c.birthDateLabel, &c.birthDate,
             &c.birthDateStatus, &c.enhancedLabel, &c.enhanced, &c.enhancedStatus, &c.enhancedHelp})
        control->SetVisible(SelectedType() == ReleaseType::Model);
}

// Checks the current contents of the controls, not release_, so the errors follow each change
// before anything is stored.
void ReleaseFormVM::ShowErrors() {
    const ReleaseErrors errors(SelectedType(), controls_.birthDate.Value(), GetDigitalEnhancementAnswer());
    controls_.birthDateStatus.SetError(errors.BirthDateErrorString());
    controls_.enhancedStatus.SetError(errors.DigitalEnhancementErrorString());
    // An incomplete date would be stored as no date at all, so the user must correct it before clicking OK.
    const bool isHalfTyped = !controls_.birthDate.Value() && !controls_.birthDate.IsEmpty();
    // A date with only some parts typed has no value but isn't empty, which disables OK for a
    // model. For another type OK stays enabled, because ViewToModel discards the date anyway.
    controls_.ok.SetEnabled(SelectedType() != ReleaseType::Model || !isHalfTyped);
}

// Changes the given fields in place. Those not mentioned here keep their values.
void ReleaseFormVM::ViewToModel(ReleaseFields& f) const {
    f.Name = controls_.name.Text().trimmed();
    f.Type = SelectedType();
    if (f.Type != ReleaseType::Model) {
        // The hidden controls may still hold entries, so reset these fields instead of reading
        // them.
        f.Gender = ReleaseGender::NotGiven;
        f.Enhanced = ReleaseEnhanced::NotAnswered;
        f.BirthDate.reset();
        f.Ethnicities.clear();
        return;
    }
    f.Gender = Enum<ReleaseGender>::CastOrDefault(controls_.gender.SelectedIndex(), ReleaseGender::NotGiven);
    f.Enhanced = GetDigitalEnhancementAnswer();
    f.BirthDate = controls_.birthDate.Value();
    // Example: a release has two ethnicities, and the list shows the first one at index 3. If the
    // index is still 3, both are kept. If the user chooses 5, that single entry replaces both. A
    // negative index means no choice and changes nothing.
    if (const int chosen = controls_.ethnicities.SelectedIndex(); chosen != shownEthnicityIndex_ && chosen >= 0)
        f.Ethnicities = {Ethnicity::All().at(size_t(chosen)).DbsIdx};
}

void ReleaseFormVM::OnOkClicked() {
    // Edit the stored release, not the one that the dialog was opened with. Since then, the program may have added the
    // digests of the release's files.
    const auto stored = Dbs::Releases()[release_->ID()];
    // If the release is no longer in the store, start from the one that was shown. The edit is
    // made on a copy, so the shared object doesn't change.
    const auto copy = std::make_shared<Release>(stored ? *stored : *release_);
    copy->Change([this](ReleaseFields& f) { ViewToModel(f); });
    Dbs::Releases().AddOrUpdate(copy);
    // Raise this last, so that listeners find the edited release in the store.
    Done();
}

} // namespace Velmora
