#include "editing/UICheckBoxField.h"

#include "runtime/Dbs.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

namespace Velmora {

UICheckBoxField::UICheckBoxField(FieldDef field, const FieldControls& controls)
    : UIField(field, controls), box_(dynamic_cast<ICheckBoxVM&>(controls.control)) {}

void UICheckBoxField::OnLoad() {
    UIField::OnLoad();
    onChanged_ = box_.Changed.connect([this] { Changed(); });
}

void UICheckBoxField::OnUnload() {
    UIField::OnUnload();
    onChanged_.disconnect();
}

void UICheckBoxField::Init(ThrottleReason reason) {
    const auto state = Digest().Field<bool>(Def()).State();
    if (reason != ThrottleReason::DataChanged || state != lastValue_) {
        box_.SetSilentCheckedState(state);
        lastValue_ = state;
    }
    UpdateUI();
}

bool UICheckBoxField::Multiple() const {
    return Digest().Field<bool>(Def()).Indeterminate() && !box_.CheckedState();
}

void UICheckBoxField::SaveChange(const AssetList& assets) {
    lastValue_ = box_.Checked();
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(assets, Def(), box_.Checked()));
    // Nobody goes on with a click.
    Dbs::UndoHandler().EndEntry();
}

void UICheckBoxField::SetPlaceholder(const QString& text) {
    if (Controls().info)
        Controls().info->SetText(text);
}

void UICheckBoxField::Changed() {
    UpdateUI();
    Store();
}

} // namespace Velmora
