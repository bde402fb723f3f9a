#pragma once

#include "appkit/ControlText.h"
#include "controls/ControlAdapter.h"

#include <QCheckBox>

namespace Velmora {

/// The adapter of a check box. With `skipMixedOnClick`, only the program can set the mixed state, not the user.
class CheckBoxVM final : public ControlAdapter<QCheckBox>, public ICheckBoxVM {
public:
    explicit CheckBoxVM(QCheckBox& box, bool skipMixedOnClick = false);

    void SetText(const QString& text) override { Control().setText(EscapeAmpersands(text)); }

    bool Checked() const override { return Control().checkState() == Qt::Checked; }

    void SetChecked(bool checked) override { SetCheckedState(checked); }

    std::optional<bool> CheckedState() const override;
    void SetCheckedState(std::optional<bool> state) override;

    void SetSilentCheckedState(std::optional<bool> state) override {
        DoSilent([&] { SetCheckedState(state); });
    }

    void SetBackgroundColor(const QString&) override {}

private:
    bool skipMixedOnClick_;
};

} // namespace Velmora
