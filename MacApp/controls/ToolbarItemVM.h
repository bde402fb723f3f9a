#pragma once

#include "appkit/ControlText.h"
#include "appkit/NSToolbar.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// The adapter of a toolbar button. If a view-model hides the button, it is only disabled, so that the other buttons
/// don't move.
class ToolbarItemVM final : public ControlAdapter<NSToolbarItem>,
                            public IButtonVM,
                            public ILabelVM,
                            public IImageVM,
                            public IViewVM {
public:
    explicit ToolbarItemVM(NSToolbarItem& item) : ControlAdapter(item) {
        onActivated_ = item.Activated.connect([this] { DoEvent(Clicked); });
    }

    void SetVisible(bool visible) override { SetEnabled(visible); }

    void SetText(const QString& text) override { Control().SetLabel(text); }

    void SetToolTip(const QString& text) override {
        Control().setToolTip(EscapeToolTip(text));
        UseToolTipAsAccessibleName(Control());
    }

    void SetName(const QString& iconName) override { Control().SetImage(iconName); }

    void SetPath(const QString& path) override { Control().setIcon(QIcon(path)); }

private:
    Connection onActivated_;
};

} // namespace Velmora
