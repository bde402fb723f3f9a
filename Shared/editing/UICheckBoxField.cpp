/*
 * Connects a check box to a field of the selected assets. Init() brings stored values into the
 * box, and a click goes through Changed() and CommitValue() to SaveChange(), without the delay
 * that typed text has.
 */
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
    const auto state = Digest().Field<bool>(GetFieldDef()).State();
    // SaveChange() has already noted the user's own click in lastValue_, so the data change that
    // follows it doesn't set the box again.
    if (reason != ThrottleReason::DataChanged || state != lastValue_) {
        box_.SetSilentCheckedState(state);
        lastValue_ = state;
    }
    UpdateUI();
}

bool UICheckBoxField::Multiple() const {
    // After a click the box has a definite state, so the values no longer count as mixed even if
    // the digest is still the old one.
    return Digest().Field<bool>(GetFieldDef()).Indeterminate() && !box_.CheckedState();
}

void UICheckBoxField::SaveChange(const AssetList& assets) {
    lastValue_ = box_.Checked();
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(assets, GetFieldDef(), box_.Checked()));
    // Each click is an edit of its own, which can be undone separately.
    Dbs::UndoHandler().StartNewEntryWithNextEdit();
}

void UICheckBoxField::SetPlaceholder(const QString& text) {
    if (Controls().info)
        Controls().info->SetText(text);
}

void UICheckBoxField::Changed() {
    UpdateUI();
    CommitValue();
}

} // namespace Velmora
