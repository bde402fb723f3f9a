#pragma once

#include "appkit/NSPopUpButton.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// The adapter of a drop-down list. The view-model adds the items.
class DropDownVM final : public ControlAdapter<NSPopUpButton>, public IChoiceVM {
public:
    explicit DropDownVM(NSPopUpButton& button);

    int SelectedIndex() const override { return Control().currentIndex(); }

    void SetSelectedIndex(int index) override { Control().setCurrentIndex(index); }

    void SetSilentSelectedIndex(int index) override {
        DoSilent([&] { SetSelectedIndex(index); });
    }

    int ItemCount() const override { return Control().count(); }

    void Clear() override { Control().clear(); }

    void AddItem(const QString& text) override;
    void SetText(int index, const QString& text) override;
    void SetTooltip(int index, const QString& text) override;

    void SetBackgroundColor(const QString& color) override { background_.SetColor(color); }

    /// Shows this text instead of the selected item, which stays selected. If the text is empty, shows the item again.
    void SetPlaceholder(const QString& text) override { Control().setPlaceholderText(text); }

private:
    FieldBackground background_;
    Connection onActivated_;
};

} // namespace Velmora
