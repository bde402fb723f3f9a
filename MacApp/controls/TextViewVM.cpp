#include "controls/TextViewVM.h"

#include "appkit/Guard.h"
#include "controls/SpellingMarks.h"

namespace Velmora {

TextViewVM::TextViewVM(QPlainTextEdit& view, bool checksSpelling)
    : ControlAdapter(view), background_(view), composition_(view) {
    if (checksSpelling)
        new SpellingMarks(view);
    // A text area sends this signal also while an input method is composing text. So this adapter, unlike those of
    // other fields, needn't listen to `composition_.Changed`.
    ConnectCatchingExceptions(&view, &QPlainTextEdit::textChanged, &view, [this] { DoEvent(Changed); });
}

void TextViewVM::SetText(const QString& text) {
    // Raise no event here: Qt also signals changes that the program makes.
    DoSilent([&] {
        if (Text() != text)
            Control().setPlainText(text);
    });
}

} // namespace Velmora
