#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The base class of adapters for fields in which the user types a date. The user can type day, month and year in the
/// order that is usual in their country, or use the name of the month. Next to the field, the adapter shows the date
/// that was understood, in a longer form.
///
/// While the user is typing, a year must have four digits, since one with two digits may be incomplete. Derived classes
/// decide whether they complete it afterwards. For a birthday, it could mean 1921 or 2021.
class DateBaseVM : public VM, public virtual IDateVM {
public:
    /// Reports to the backend if the date format of the user's country lacks the day, the month or the year.
    DateBaseVM();

    std::optional<DateTime> Value() const override { return value_; }

    bool IsEmpty() const override { return isEmpty_; }

    void SetValue(std::optional<DateTime> value) override;

    void SetSilentValue(std::optional<DateTime> value) override {
        DoSilent([&] { SetValue(value); });
    }

    // These two functions do nothing, because the forms show an error if a date isn't plausible.

    void SetMinDate(DateTime) override {}

    void SetMaxDate(DateTime) override {}

    /// Returns the text that the field shows for a date. Empty for nullopt.
    static QString GetValueAsDateStr(const std::optional<DateTime>& value);

    /// Returns nullopt if the text contains no complete date, or if it contains other numbers as well, such as a time.
    /// Ignores words that aren't the name of a month, such as a weekday. `allowShortYear` allows a year of two digits.
    static std::optional<DateTime> Parse(const QString& text, bool allowShortYear = false);

protected:
    /// Call this function with the text of the field after every edit.
    void OnTextChanged(const QString& text);

    virtual void ShowDate(const QString& text) = 0;

    /// Shows the date in a longer form. If no date was understood, `text` explains how to write one.
    virtual void ShowReflectedDate(const QString& text, bool isUnderstood) = 0;

private:
    void UpdateDateFeedback();

    std::optional<DateTime> value_;
    bool isEmpty_ = true;
};

} // namespace Velmora
