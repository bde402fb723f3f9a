/*
 * Raises Changed when the user edits the field, and Entered on Return. Qt doesn't send textEdited
 * for setText(), so SetText() causes no Changed event.
 */
#include "controls/TextFieldVM.h"

#include "appkit/Guard.h"

namespace Velmora {

TextFieldVM::TextFieldVM(QLineEdit& field) : ControlAdapter(field), background_(field) {
    ConnectCatchingExceptions(&field, &QLineEdit::textEdited, &field, [this] { DoEvent(Changed); });
    ConnectCatchingExceptions(&field, &QLineEdit::returnPressed, &field, [this] { DoEvent(Entered); });
}

void TextFieldVM::SetText(const QString& text) {
    // Don't set the same text again, because that would move the cursor.
    if (Control().text() != text)
        Control().setText(text);
}

void TextFieldVM::SetColor(const QString& color) {
    QPalette palette = Control().palette();
    // If FindNamedColor() finds no color, the text gets the normal color of the current theme.
    palette.setColor(QPalette::Text, FindNamedColor(color).value_or(Theme::Current().Text));
    Control().setPalette(palette);
}

} // namespace Velmora
