#pragma once

#include "editing/UIValueField.h"

namespace Velmora {

/// A date, with those that the selected assets have to choose from.
class UIDateField final : public UIValueField<std::optional<DateTime>> {
public:
    UIDateField(FieldDef field, const FieldControls& controls);

    void OnLoad() override;
    void OnUnload() override;

protected:
    std::optional<DateTime> Value() const override { return date_.Value(); }

    void Show(const std::optional<DateTime>& value) override;

    /// Only an empty field stands for no date.
    bool IsHalfTyped() const override { return !Value() && !date_.IsEmpty(); }

    void SaveChange(const AssetList& assets) override;
    QString TextForClipboard() const override;
    void SetInfoText() override;

private:
    IDateComboVM& date_;
    Connection onChanged_;
    Connection onEntered_;
};

} // namespace Velmora
