#include "controls/SliderVM.h"

#include "appkit/Guard.h"

namespace Velmora {

namespace {

constexpr int Steps = 1'000'000;

} // namespace

SliderVM::SliderVM(QSlider& slider) : ControlAdapter(slider) {
    slider.setRange(0, Steps);
    slider.setSingleStep(Steps / 20);
    slider.setPageStep(Steps / 10);
    ConnectGuarded(&slider, &QSlider::valueChanged, &slider, [this] { DoEvent(Changed); });
}

double SliderVM::Value() const {
    return minimum_ + (maximum_ - minimum_) * Control().value() / Steps;
}

void SliderVM::SetValue(double value) {
    Show(value);
}

void SliderVM::SetMinimum(double minimum) {
    const double value = Value();
    minimum_ = minimum;
    Show(value);
}

void SliderVM::SetMaximum(double maximum) {
    const double value = Value();
    maximum_ = maximum;
    Show(value);
}

void SliderVM::SetStep(double step) {
    Control().setSingleStep(std::max(1, InSteps(step)));
}

void SliderVM::Show(double value) {
    // Qt signals what the program sets, too.
    DoSilent([&] { Control().setValue(InSteps(value - minimum_)); });
}

int SliderVM::InSteps(double part) const {
    const double range = maximum_ - minimum_;
    return range > 0 ? int(std::lround(std::min(part / range, 1.0) * Steps)) : 0;
}

} // namespace Velmora
