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
        Control().SetInk([color] { return NamedColor(color); });
    }
};

} // namespace Velmora
