#pragma once

#include "controls/ControlAdapter.h"

#include <QSlider>

namespace Velmora {

/// A slider over any range of numbers. Qt's own counts in whole steps, of which this one has plenty.
class SliderVM final : public ControlAdapter<QSlider>, public ISliderVM {
public:
    explicit SliderVM(QSlider& slider);

    double Value() const override;
    void SetValue(double value) override;

    void SetSilentValue(double value) override { SetValue(value); }

    double Minimum() const override { return minimum_; }

    void SetMinimum(double minimum) override;

    double Maximum() const override { return maximum_; }

    void SetMaximum(double maximum) override;
    void SetStep(double step) override;

private:
    void Show(double value);
    /// Converts a part of the range into steps of Qt's slider.
    int InSteps(double part) const;

    double minimum_ = 0;
    double maximum_ = 100;
};

} // namespace Velmora
