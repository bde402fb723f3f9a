#include "controls/CheckBoxVM.h"

#include "appkit/Guard.h"

namespace Velmora {

CheckBoxVM::CheckBoxVM(QCheckBox& box, bool skipMixedOnClick)
    : ControlAdapter(box), skipMixedOnClick_(skipMixedOnClick) {
    ConnectCatchingExceptions(&box, &QCheckBox::clicked, &box, [this] {
        if (skipMixedOnClick_ && !CheckedState())
            SetSilentCheckedState(true);
        DoEvent(Changed);
    });
}

std::optional<bool> CheckBoxVM::CheckedState() const {
    const auto state = Control().checkState();
    return state == Qt::PartiallyChecked ? std::nullopt : std::optional(state == Qt::Checked);
}

void CheckBoxVM::SetCheckedState(std::optional<bool> state) {
    Control().setCheckState(!state ? Qt::PartiallyChecked : *state ? Qt::Checked : Qt::Unchecked);
    // Once the program has set the mixed state, Qt lets the user's clicks reach it, too. Turn that off again.
    if (state && skipMixedOnClick_)
        Control().setTristate(false);
}

} // namespace Velmora
