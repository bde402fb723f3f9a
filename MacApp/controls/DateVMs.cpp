#include "controls/DateVMs.h"

#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "runtime/Util.h"

namespace Velmora {

DateComboVM::DateComboVM(NSComboBox& combo, NSLabel& reflect)
    : combo_(combo), reflect_(reflect), ground_(combo), composition_(combo) {
    Clear();
    const auto read = [this] { OnTextChanged(combo_.currentText()); };
    onComposed_ = composition_.Changed.connect(read);
    onChanged_ = combo.Changed.connect(read);
    onPicked_ = combo.SelectionChanged.connect([this, read] {
        read();
        DoEvent(Entered);
    });
    onEntered_ = combo.Activated.connect([this] { DoEvent(Entered); });
}

void DateComboVM::SetEnabled(bool enabled) {
    reflect_.setEnabled(enabled);
    combo_.setEnabled(enabled);
}

void DateComboVM::SetVisible(bool visible) {
    reflect_.setVisible(visible);
    combo_.setVisible(visible);
}

void DateComboVM::SetPlaceholder(const QString& text) {
    combo_.lineEdit()->setPlaceholderText(text);
}

void DateComboVM::ShowDate(const QString& text) {
    combo_.setEditText(text);
}

void DateComboVM::ShowReflectedDate(const QString& text, bool isUnderstood) {
    reflect_.setText(isUnderstood || !IsEmpty() ? text : QString());
    // There may be no room for all of it.
    const QString shortened = Util::GetDatePatternWithoutWeekday(QLocale()).replace("MMMM", "MMM");
    reflect_.SetShorterText(isUnderstood ? QLocale().toString(Value()->Date(), shortened) : QString());
    reflect_.setToolTip(ToolTipText(reflect_.text()));
}

DateExtVM::DateExtVM(QLineEdit& field, NSLabel& reflect) : field_(field), reflect_(reflect) {
    ConnectGuarded(&field, &QLineEdit::textEdited, &field, [this] { OnTextChanged(field_.text()); });
    onTheme_ = Theme::Changed.connect([this] { UpdateInk(); });
}

void DateExtVM::SetVisible(bool visible) {
    reflect_.setVisible(visible);
    field_.setVisible(visible);
}

void DateExtVM::ShowReflectedDate(const QString& text, bool isUnderstood) {
    reflect_.setText(text);
    isUnderstood_ = isUnderstood;
    UpdateInk();
}

void DateExtVM::UpdateInk() {
    QPalette palette;
    palette.setColor(QPalette::WindowText, isUnderstood_ ? Theme::Current().Success : Theme::Current().Warning);
    reflect_.setPalette(palette);
}

} // namespace Velmora
