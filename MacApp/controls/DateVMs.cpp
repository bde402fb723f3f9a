/*
 * Connects two kinds of date field, a combo box and a plain line edit, with the date logic in
 * DateBaseVM. Text from the user goes into OnTextChanged, while ShowDate and ShowReflectedDate
 * write to the field and to the label that belongs to it.
 */
#include "controls/DateVMs.h"

#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "runtime/Util.h"

namespace Velmora {

DateComboVM::DateComboVM(NSComboBox& combo, NSLabel& reflectedDateLabel)
    : combo_(combo), reflectedDateLabel_(reflectedDateLabel), background_(combo), composition_(combo) {
    Clear();
    const auto readText = [this] { OnTextChanged(combo_.currentText()); };
    onComposed_ = composition_.Changed.connect(readText);
    onChanged_ = combo.Changed.connect(readText);
    // Read the picked text first, so that handlers of Entered find the new date and not the
    // previous one.
    onPicked_ = combo.SelectionChanged.connect([this, readText] {
        readText();
        DoEvent(Entered);
    });
    onEntered_ = combo.Activated.connect([this] { DoEvent(Entered); });
}

void DateComboVM::CompleteYear() {
    // Only a text that has given no date is parsed again, now with short years allowed. If that
    // fails too, the text stays and no event is raised.
    if (Value())
        return;
    if (const auto date = Parse(combo_.currentText(), /*allowShortYear*/ true)) {
        SetValue(date);
        DoEvent(Changed);
    }
}

void DateComboVM::SetEnabled(bool enabled) {
    reflectedDateLabel_.setEnabled(enabled);
    combo_.setEnabled(enabled);
}

void DateComboVM::SetVisible(bool visible) {
    reflectedDateLabel_.setVisible(visible);
    combo_.setVisible(visible);
}

void DateComboVM::SetPlaceholder(const QString& text) {
    combo_.lineEdit()->setPlaceholderText(text);
}

void DateComboVM::ShowDate(const QString& text) {
    combo_.setEditText(text);
}

void DateComboVM::ShowReflectedDate(const QString& text, bool isUnderstood) {
    // An empty field that isn't understood gets an empty label instead of the hint.
    reflectedDateLabel_.setText(isUnderstood || !IsEmpty() ? text : QString());
    // The label shows a shorter date if the full one doesn't fit. In Spanish and Portuguese, "23 de septiembre de 2026"
    // becomes "23 sept 2026".
    const QString shortPattern = Util::GetDatePatternWithoutWeekday(QLocale()).replace("MMMM", "MMM").remove(" 'de'");
    // Value() is dereferenced without a check, so isUnderstood may only be true when a date is
    // already set.
    reflectedDateLabel_.SetShorterText(isUnderstood ? QLocale().toString(Value()->Date(), shortPattern) : QString());
    reflectedDateLabel_.setToolTip(EscapeToolTip(reflectedDateLabel_.text()));
}

DateExtVM::DateExtVM(QLineEdit& field, NSLabel& reflectedDateLabel)
    : field_(field), reflectedDateLabel_(reflectedDateLabel) {
    // Qt doesn't emit textEdited for setText, so a date written by ShowDate isn't read back as
    // user input.
    ConnectCatchingExceptions(&field, &QLineEdit::textEdited, &field, [this] { OnTextChanged(field_.text()); });
    onTheme_ = Theme::Changed.connect([this] { UpdateTextColor(); });
}

void DateExtVM::SetVisible(bool visible) {
    reflectedDateLabel_.setVisible(visible);
    field_.setVisible(visible);
}

void DateExtVM::ShowReflectedDate(const QString& text, bool isUnderstood) {
    reflectedDateLabel_.setText(text);
    // Kept so that a theme change can recolour the label without a new text.
    isUnderstood_ = isUnderstood;
    UpdateTextColor();
}

void DateExtVM::UpdateTextColor() {
    QPalette palette;
    palette.setColor(QPalette::WindowText, isUnderstood_ ? Theme::Current().Success : Theme::Current().Warning);
    reflectedDateLabel_.setPalette(palette);
}

} // namespace Velmora
