#pragma once

#include "editing/UIField.h"

namespace Velmora {

/// Edits a field that is true or false. The check box itself shows the name of the field. A click is stored
/// immediately.
class UICheckBoxField final : public UIField {
public:
    UICheckBoxField(FieldDef field, const FieldControls& controls);

    void OnLoad() override;
    void OnUnload() override;

protected:
    void Init(ThrottleReason reason) override;
    bool Multiple() const override;

    FieldValue GenericValue() const override { return box_.Checked(); }

    void SaveChange(const AssetList& assets) override;

    void SetLabelText(const QString& text) override { box_.SetText(text); }

    void SetPlaceholder(const QString& text) override;
    void Changed() override;

private:
    ICheckBoxVM& box_;
    std::optional<bool> lastValue_;
    Connection onChanged_;
};

} // namespace Velmora
