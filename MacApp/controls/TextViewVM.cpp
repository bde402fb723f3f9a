#include "controls/TextViewVM.h"

#include "appkit/Guard.h"
#include "controls/SpellingMarks.h"

namespace Velmora {

TextViewVM::TextViewVM(QPlainTextEdit& view, bool checksSpelling)
    : ControlAdapter(view), background_(view), composition_(view) {
    if (checksSpelling)
        new SpellingMarks(view);
    // Qt signals what is being composed, too.
    ConnectGuarded(&view, &QPlainTextEdit::textChanged, &view, [this] { DoEvent(Changed); });
}

void TextViewVM::SetText(const QString& text) {
    // Qt signals every change, those of the program too.
    DoSilent([&] {
        if (Text() != text)
            Control().setPlainText(text);
    });
}

} // namespace Velmora
