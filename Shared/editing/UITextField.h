#pragma once

#include "editing/UIValueField.h"

namespace Velmora {

/// Edits a text of any length, and shows how many characters it has.
class UITextField : public UIValueField<QString> {
public:
    UITextField(FieldDef field, const FieldControls& controls);

    void OnLoad() override;
    void OnUnload() override;

protected:
    QString Value() const override { return lastText_.trimmed(); }

    void Show(const QString& value) override;
    void Changed() override;

    QString TextForClipboard() const override;
    void SetInfoText() override;

private:
    ITextBoxVM& text_;
    /// The text in the control after the latest edit.
    QString lastText_;
    Connection onChanged_;
};

/// Edits a short text. The drop-down list of the field offers the texts of the selected assets.
class UIComboField : public UITextField {
public:
    UIComboField(FieldDef field, const FieldControls& controls);

    void OnLoad() override;
    void OnUnload() override;

protected:
    void Init(ThrottleReason reason) override;
    void Show(const QString& value) override;

private:
    IComboBoxVM& combo_;
    Connection onPicked_;
    Connection onEntered_;
};

/// Edits the ID of a news event or of a brief. The label says which of the two the selected assets can have.
class UIEventIDField final : public UIComboField {
public:
    using UIComboField::UIComboField;

protected:
    void SetInfoText() override;
};

} // namespace Velmora
