#pragma once

#include "appkit/Composition.h"
#include "appkit/ControlText.h"
#include "appkit/NSComboBox.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// A field with proposals. Its selected item is the proposal that the text is equal to.
class ComboBoxVM final : public ControlAdapter<NSComboBox>, public IComboBoxVM {
public:
    explicit ComboBoxVM(NSComboBox& combo);

    QString Text() const override { return WithoutBreaks(Control().currentText()); }

    void SetText(const QString& text) override;

    void SetSilentText(const QString& text) override {
        DoSilent([&] { SetText(text); });
    }

    void ShowBeginning() override;

    int SelectedIndex() const override { return int(Control().Proposals().indexOf(Text())); }

    /// The text stays when there is no such item.
    void SetSelectedIndex(int index) override;

    void SetSilentSelectedIndex(int index) override {
        DoSilent([&] { SetSelectedIndex(index); });
    }

    int ItemCount() const override { return int(Control().Proposals().size()); }

    void Clear() override { Control().RemoveAllProposals(); }

    void AddItem(const QString& text) override { Control().AddProposal(text); }

    void SetText(int, const QString&) override { throw NotImplemented("SetText"); }

    void SetPlaceholder(const QString& text) override;

    void SetBackgroundColor(const QString& color) override { ground_.Set(color); }

    bool IsComposing() const override { return composition_.IsUnderWay(); }

    void EndComposing() override { composition_.End(); }

private:
    FieldGround ground_;
    Composition composition_;
    Connection onComposed_;
    Connection onChanged_;
    Connection onPicked_;
    Connection onEntered_;
};

} // namespace Velmora
