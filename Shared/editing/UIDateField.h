#pragma once

#include "editing/UIValueField.h"

namespace Velmora {

/// Edits a date. The drop-down list of the field offers the dates of the selected assets.
class UIDateField final : public UIValueField<std::optional<DateTime>> {
public:
    UIDateField(FieldDef field, const FieldControls& controls);

    void OnLoad() override;
    void OnUnload() override;

protected:
    std::optional<DateTime> Value() const override { return date_.Value(); }

    void Show(const std::optional<DateTime>& value) override;

    /// True if the field contains text that isn't a valid date. An empty field is complete, since an asset may have no
    /// date.
    bool IsHalfTyped() const override { return !Value() && !date_.IsEmpty(); }

    void CompleteValue() override { date_.CompleteYear(); }

    void SaveChange(const AssetList& assets) override;
    QString TextForClipboard() const override;
    void SetInfoText() override;

private:
    IDateComboVM& date_;
    Connection onChanged_;
    Connection onEntered_;
};

} // namespace Velmora
