#pragma once

#include "controls/ControlAdapter.h"

#include <QSlider>

namespace Velmora {

/// A slider over a range of whole numbers. Screen readers read its value as it is.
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
