#pragma once

#include "appkit/NSVLImageView.h"
#include "base/Clock.h"
#include "controls/ControlAdapter.h"

#include <QLabel>

namespace Velmora {

/// The adapter of the icon beside a field. The icon shows whether the field is required, correct or wrong, and its
/// tooltip explains the error. A click on the icon copies the field's value. Only while the field is locked does the
/// icon look like a copy button.
///
/// Screen readers read the error together with the field, so Tab normally skips the icon. Tab reaches it only while the
/// field is locked. If the field has a label that explains its text, such as the format of a date, screen readers read
/// this label, too.
class FieldStatusVM final : public ControlAdapter<NSVLImageView>, public IFieldStatusVM {
public:
    FieldStatusVM(NSVLImageView& view, QWidget& field, const QLabel* explanation = nullptr);

    bool Obliged() const override { return obliged_; }

    void SetObliged(bool obliged) override { SetAndUpdate(obliged_, obliged); }

    void SetRevealError(bool showsErrors) override { SetAndUpdate(revealError_, showsErrors); }

    bool Copy() const override { return copy_; }

    void SetCopy(bool clickCopiesFieldToClipboard) override { SetAndUpdate(copy_, clickCopiesFieldToClipboard); }

    /// Call this function after every edit, even if the error stays the same: it also updates what screen readers read.
    void SetError(const QString& error) override;

    /// Shows or hides the icon. The widget itself stays enabled.
    void SetEnabled(bool enabled) override { SetAndUpdate(enabled_, enabled); }

private:
    template <typename T>
    void SetAndUpdate(T& state, const T& value) {
        if (std::exchange(state, value) != value)
            UpdateImage();
    }

    void UpdateImage();
    void UpdateDescriptionForScreenReader();

    QWidget& field_;
    const QLabel* explanation_;
    bool enabled_ = true;
    bool obliged_ = false;
    bool revealError_ = false;
    bool copy_ = false;
    QString error_;
    /// Runs for a moment after a click. Meanwhile the icon shows that the click had an effect.
    Timer flashTimer_;
    Connection onClicked_;
    Connection onLanguage_;
};

} // namespace Velmora
