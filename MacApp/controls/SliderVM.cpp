/*
 * Fits the view-model's fractional numbers to the whole numbers of a QSlider, and sets value and
 * range inside DoSilent.
 */
#include "controls/SliderVM.h"

#include "appkit/Guard.h"

namespace Velmora {

SliderVM::SliderVM(QSlider& slider) : ControlAdapter(slider) {
    SetRange(0, 100);
    ConnectCatchingExceptions(&slider, &QSlider::valueChanged, &slider, [this] { DoEvent(Changed); });
}

void SliderVM::SetValue(double value) {
    // Raise no event here: Qt also signals changes that the program makes.
    DoSilent([&] { Control().setValue(int(std::lround(value))); });
}

void SliderVM::SetStep(double step) {
    Control().setSingleStep(std::max(1, int(std::lround(step))));
}

// A new range can also move the value, hence DoSilent. From 0 to 100, the steps are 5 and 10. From
// 0 to 8, both divisions give 0, so the steps become 1.
void SliderVM::SetRange(double minimum, double maximum) {
    DoSilent([&] { Control().setRange(int(std::lround(minimum)), int(std::lround(maximum))); });
    const int range = Control().maximum() - Control().minimum();
    Control().setSingleStep(std::max(1, range / 20));
    Control().setPageStep(std::max(1, range / 10));
}

} // namespace Velmora
