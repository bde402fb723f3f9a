#pragma once

#include "editing/UIValueField.h"

namespace Velmora {

/// Edits a field that has one of the values that the portal accepts. The first item of the list means that no value is
/// chosen.
class UIChoiceField final : public UIValueField<qint32> {
public:
    UIChoiceField(FieldDef field, const FieldControls& controls);

    void OnLoad() override;
    void OnUnload() override;

protected:
    qint32 Value() const override { return std::max(choice_.SelectedIndex(), 0); }

    void Show(const qint32& value) override { choice_.SetSilentSelectedIndex(value); }

    bool AllowCopyToClipboard() const override { return false; }

private:
    IChoiceVM& choice_;
    Connection onChanged_;
};

/// Edits the country in which the assets were made.
class UICountryField final : public UIValueField<const Country*> {
public:
    UICountryField(FieldDef field, const FieldControls& controls);

    void OnLoad() override;
    void OnUnload() override;

protected:
    const Country* Value() const override;
    void Show(const Country* const& value) override;
    std::unique_ptr<UndoEntry> MakeEdit(const AssetList& assets, const Country* const& value) const override;
    QString TextForClipboard() const override;

private:
    IChoiceVM& choice_;
    Connection onChanged_;
};

} // namespace Velmora
