#pragma once

#include "appkit/NSLabel.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// A text that the user only reads.
class LabelVM final : public ControlAdapter<NSLabel>, public ILabelVM, public IViewVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetText(const QString& text) override { Control().setText(text); }

    void SetColor(const QString& color) override {
        QPalette palette = Control().palette();
        palette.setColor(QPalette::WindowText, NamedColor(color).value_or(Theme::Current().Text));
        Control().setPalette(palette);
    }
};

} // namespace Velmora
