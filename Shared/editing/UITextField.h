#pragma once

#include "editing/UIValueField.h"

namespace Velmora {

/// A text of any length. The pane tells how long it is.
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
    /// The control's text as of the latest edit.
    QString lastText_;
    Connection onChanged_;
};

/// A short text, with those that the selected assets have to choose from.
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

/// The ID of a news event or of a brief: the label says which of them the selected assets go with.
class UIEventIDField final : public UIComboField {
public:
    using UIComboField::UIComboField;

protected:
    void SetInfoText() override;
};

} // namespace Velmora
