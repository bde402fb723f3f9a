#pragma once

#include "appkit/InputMethodComposition.h"
#include "appkit/NSComboBox.h"
#include "appkit/NSLabel.h"
#include "controls/ControlAdapter.h"
#include "viewmodels/DateBaseVM.h"

#include <QLineEdit>

namespace Velmora {

/// The adapter of a field for a date that the user types or picks from a list. A label shows the date that the program
/// has understood. If the program hasn't understood the text, the label says how to write a date.
class DateComboVM final : public DateBaseVM, public IDateComboVM {
public:
    DateComboVM(NSComboBox& combo, NSLabel& reflectedDateLabel);

    void Clear() override { combo_.RemoveAllProposals(); }

    void AddItem(const QString& text) override { combo_.AddProposal(text); }

    void CompleteYear() override;

    void SetEnabled(bool enabled) override;
    void SetVisible(bool visible) override;
    void SetPlaceholder(const QString& text) override;

    void SetBackgroundColor(const QString& color) override { background_.SetColor(color); }

    bool IsComposing() const override { return composition_.IsActive(); }

    void InsertInputMethodText() override { composition_.EndAndInsertText(); }

protected:
    void ShowDate(const QString& text) override;
    void ShowReflectedDate(const QString& text, bool isUnderstood) override;

private:
    NSComboBox& combo_;
    NSLabel& reflectedDateLabel_;
    FieldBackground background_;
    InputMethodComposition composition_;
    Connection onComposed_;
    Connection onChanged_;
    Connection onPicked_;
    Connection onEntered_;
};

/// The adapter of a field for a date that the user types, such as a birthday. A label shows the date that the program
/// has understood, or else how to write a date.
class DateExtVM final : public DateBaseVM {
public:
    DateExtVM(QLineEdit& field, NSLabel& reflectedDateLabel);

    void SetEnabled(bool enabled) override { field_.setEnabled(enabled); }

    void SetVisible(bool visible) override;

protected:
    void ShowDate(const QString& text) override { field_.setText(text); }

    void ShowReflectedDate(const QString& text, bool isUnderstood) override;

private:
    void UpdateTextColor();

    QLineEdit& field_;
    NSLabel& reflectedDateLabel_;
    bool isUnderstood_ = false;
    Connection onTheme_;
};

} // namespace Velmora
