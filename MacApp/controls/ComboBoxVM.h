#pragma once

#include "appkit/ControlText.h"
#include "appkit/InputMethodComposition.h"
#include "appkit/NSComboBox.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// The adapter of a text field with a list of proposals. The proposal that equals the text counts as the selected item.
class ComboBoxVM final : public ControlAdapter<NSComboBox>, public IComboBoxVM {
public:
    explicit ComboBoxVM(NSComboBox& combo);

    QString Text() const override { return ToSingleLine(Control().currentText()); }

    void SetText(const QString& text) override;

    void SetSilentText(const QString& text) override {
        DoSilent([&] { SetText(text); });
    }

    void ScrollTextToStart() override;

    int SelectedIndex() const override { return int(Control().Proposals().indexOf(Text())); }

    /// Puts this proposal into the field. If there is none with this index, the field keeps its text.
    void SetSelectedIndex(int index) override;

    void SetSilentSelectedIndex(int index) override {
        DoSilent([&] { SetSelectedIndex(index); });
    }

    int ItemCount() const override { return int(Control().Proposals().size()); }

    void Clear() override { Control().RemoveAllProposals(); }

    void AddItem(const QString& text) override { Control().AddProposal(text); }

    void SetText(int, const QString&) override { throw NotImplemented("SetText"); }

    void SetPlaceholder(const QString& text) override;

    void SetBackgroundColor(const QString& color) override { background_.SetColor(color); }

    bool IsComposing() const override { return composition_.IsActive(); }

    void InsertInputMethodText() override { composition_.EndAndInsertText(); }

private:
    FieldBackground background_;
    InputMethodComposition composition_;
    Connection onComposed_;
    Connection onChanged_;
    Connection onPicked_;
    Connection onEntered_;
};

} // namespace Velmora
