#include "editing/UIDateField.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "viewmodels/DateBaseVM.h"

namespace Velmora {

UIDateField::UIDateField(FieldDef field, const FieldControls& controls)
    : UIValueField(field, controls), date_(dynamic_cast<IDateComboVM&>(controls.control)) {}

void UIDateField::OnLoad() {
    UIValueField::OnLoad();
    onChanged_ = date_.Changed.connect([this] { OnTextEdited(); });
    onEntered_ = date_.Entered.connect([this] { LostFocus(); });
}

void UIDateField::OnUnload() {
    UIValueField::OnUnload();
    onChanged_.disconnect();
    onEntered_.disconnect();
}

void UIDateField::Show(const std::optional<DateTime>& value) {
    date_.Clear();
    for (const auto& [date, count] : DigestField().Values())
        if (!date.IsEmpty())
            date_.AddItem(DateBaseVM::GetValueAsDateStr(date));
    date_.SetSilentValue(value);
}

void UIDateField::SaveChange(const AssetList& assets) {
    if (!IsHalfTyped())
        UIValueField::SaveChange(assets);
}

QString UIDateField::TextForClipboard() const {
    if (const auto date = Value())
        return DateBaseVM::GetValueAsDateStr(date);
    QStringList texts;
    for (const auto& [date, count] : DigestField().Values())
        texts << DateBaseVM::GetValueAsDateStr(date.IsEmpty() ? std::nullopt : std::optional(date));
    return texts.join('\n');
}

void UIDateField::SetInfoText() {
    // Show an error for text that isn't a valid date. The check of the assets doesn't find it, because it treats such
    // text as an empty field, which may be allowed.
    if (Controls().status && IsHalfTyped())
        Controls().status->SetError(Env::rsc(Phrase::ShootDateMissing));
}

} // namespace Velmora
