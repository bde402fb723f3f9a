/*
 * Lets one push button serve view-models that expect a button, a label, an image or a view.
 */
#pragma once

#include "appkit/NSButton.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// The adapter of a push button, which may have an icon.
class ButtonVM final : public ControlAdapter<NSButton>,
                       public IButtonVM,
                       public ILabelVM,
                       public IImageVM,
                       public IViewVM {
public:
    explicit ButtonVM(NSButton& button);

    void SetText(const QString& text) override;
    void SetToolTip(const QString& text) override;
    // SetName and SetPath both replace the button's single icon, so the later call wins.
    void SetName(const QString& iconName) override;
    void SetPath(const QString& path) override;

    void SetBackgroundColor(const QString& color) override;

private:
    Connection onActivated_;
};

} // namespace Velmora
