#include "controls/TextViewVM.h"

#include "appkit/Guard.h"
#include "controls/SpellingMarks.h"

namespace Velmora {

TextViewVM::TextViewVM(QPlainTextEdit& view, bool checksSpelling)
    : ControlAdapter(view), background_(view), composition_(view) {
    if (checksSpelling)
        new SpellingMarks(view);
    // Qt also sends this signal while an input method is composing text. Other fields must watch the composition for
    // that.
    ConnectGuarded(&view, &QPlainTextEdit::textChanged, &view, [this] { DoEvent(Changed); });
}

void TextViewVM::SetText(const QString& text) {
    // Raise no event here: Qt also signals changes that the program makes.
    DoSilent([&] {
        if (Text() != text)
            Control().setPlainText(text);
    });
}

} // namespace Velmora
