#include "editing/UITextField.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

UITextField::UITextField(FieldDef field, const FieldControls& controls)
    : UIValueField(field, controls), text_(dynamic_cast<ITextBoxVM&>(controls.control)) {}

void UITextField::OnLoad() {
    UIValueField::OnLoad();
    onChanged_ = text_.Changed.connect([this] { Changed(); });
}

void UITextField::OnUnload() {
    UIValueField::OnUnload();
    onChanged_.disconnect();
}

QString UITextField::TextForClipboard() const {
    if (const QString value = Value(); !value.isEmpty())
        return value;
    QStringList texts;
    for (const auto& [text, count] : DigestField().Values())
        texts << text;
    return texts.join('\n');
}

void UITextField::SetInfoText() {
    if (Controls().info)
        Controls().info->SetText(text_.Text().isEmpty() ? QString() : Env::rsc(Phrase::CharacterCount, Value().size()));
}

UIComboField::UIComboField(FieldDef field, const FieldControls& controls)
    : UITextField(field, controls), combo_(dynamic_cast<IComboBoxVM&>(controls.control)) {}

void UIComboField::OnLoad() {
    UITextField::OnLoad();
    onPicked_ = combo_.SelectionChanged.connect([this] { Changed(); });
    onEntered_ = combo_.Entered.connect([this] { LostFocus(); });
}

void UIComboField::OnUnload() {
    UITextField::OnUnload();
    onPicked_.disconnect();
    onEntered_.disconnect();
}

void UIComboField::Init(ThrottleReason reason) {
    const QString before = Value();
    UITextField::Init(reason);
    // The keyboard may stay in the field while the user goes from asset to asset. But where the same text stays,
    // somebody may be typing it: a move puts a copy in the place of an asset.
    if (reason == ThrottleReason::OtherItems && Value() != before)
        combo_.ShowBeginning();
}

void UIComboField::Show(const QString& value) {
    combo_.Clear();
    for (const auto& [text, count] : DigestField().Values())
        if (!text.isEmpty())
            combo_.AddItem(text);
    UITextField::Show(value);
}

void UIEventIDField::SetInfoText() {
    const bool isEditorial = Digest().AnyFieldIs([](const Asset& asset) { return asset.IsEditorial(); });
    SetLabelText(Env::rsc(isEditorial ? Phrase::EventID : Phrase::BriefID) % Literals::CountOpen
                 % Env::rsc(Phrase::Optional) % Literals::CountClose);
}

} // namespace Velmora
