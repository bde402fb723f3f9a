#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// A date that the user types, day, month and year in the order of his country or with the month's name. What was
/// understood stands beside it in a longer form. The desktop derives an adapter for each control that this goes into.
///
/// The year always has four digits: with two, nobody could tell 1921 from 2021 or from a date that isn't finished.
class DateBaseVM : public VM, public virtual IDateVM {
public:
    /// Reports it when the user's country writes dates without a day, a month or a year.
    DateBaseVM();

    std::optional<DateTime> Value() const override { return value_; }

    bool IsEmpty() const override { return isEmpty_; }

    void SetValue(std::optional<DateTime> value) override;

    void SetSilentValue(std::optional<DateTime> value) override {
        DoSilent([&] { SetValue(value); });
    }

    // Which dates make sense is for the form to say.

    void SetMinDate(DateTime) override {}

    void SetMaxDate(DateTime) override {}

    /// A date as such a field shows it. Empty for none.
    static QString GetValueAsDateStr(const std::optional<DateTime>& value);

    /// None for what is no date, or more than one.
    static std::optional<DateTime> Parse(const QString& text);

protected:
    /// To be called with the field's text on every edit.
    void OnTextChanged(const QString& text);

    virtual void ShowDate(const QString& text) = 0;

    /// The date in its longer form, or else how to write one.
    virtual void ShowReflectedDate(const QString& text, bool isUnderstood) = 0;

private:
    void UpdateReflectedDate();

    std::optional<DateTime> value_;
    bool isEmpty_ = true;
};

} // namespace Velmora
