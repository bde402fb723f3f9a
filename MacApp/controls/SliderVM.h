#pragma once

#include "controls/ControlAdapter.h"

#include <QSlider>

namespace Velmora {

/// The adapter of a slider. The QSlider stores the real value, rounded to a whole number, and not a percentage, because
/// screen readers read it aloud.
class SliderVM final : public ControlAdapter<QSlider>, public ISliderVM {
public:
    explicit SliderVM(QSlider& slider);

    double Value() const override { return Control().value(); }

    void SetValue(double value) override;

    void SetSilentValue(double value) override { SetValue(value); }

    double Minimum() const override { return Control().minimum(); }

    void SetMinimum(double minimum) override { SetRange(minimum, Maximum()); }

    double Maximum() const override { return Control().maximum(); }

    void SetMaximum(double maximum) override { SetRange(Minimum(), maximum); }

    void SetStep(double step) override;

private:
    void SetRange(double minimum, double maximum);
};

} // namespace Velmora
