#pragma once

#include "appkit/NSVLImageView.h"
#include "base/Clock.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// The icon beside a field. Its tooltip tells what is wrong, and a click copies the field's value. A screen reader
/// reads what is wrong together with the field. Tab stops at the icon only while the field is locked.
class FieldStatusVM final : public ControlAdapter<NSVLImageView>, public IFieldStatusVM {
public:
    FieldStatusVM(NSVLImageView& view, QWidget& field);

    bool Obliged() const override { return obliged_; }

    void SetObliged(bool obliged) override { SetAndUpdate(obliged_, obliged); }

    void SetRevealError(bool reveal) override { SetAndUpdate(revealError_, reveal); }

    bool Copy() const override { return copy_; }

    void SetCopy(bool copy) override { SetAndUpdate(copy_, copy); }

    void SetError(const QString& error) override { SetAndUpdate(error_, error); }

    /// The view itself always takes clicks.
    void SetEnabled(bool enabled) override { SetAndUpdate(enabled_, enabled); }

private:
    template <typename T>
    void SetAndUpdate(T& state, const T& value) {
        if (std::exchange(state, value) != value)
            UpdateImage();
    }

    void UpdateImage();

    QWidget& field_;
    bool enabled_ = true;
    bool obliged_ = false;
    bool revealError_ = false;
    bool copy_ = false;
    QString error_;
    /// While it lasts, the icon confirms a click.
    Timer flashTimer_;
    Connection onClicked_;
    Connection onLanguage_;
};

} // namespace Velmora
