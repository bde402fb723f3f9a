#include "controls/ComboBoxVM.h"

#include <QLineEdit>

namespace Velmora {

ComboBoxVM::ComboBoxVM(NSComboBox& combo) : ControlAdapter(combo), background_(combo), composition_(combo) {
    Control().RemoveAllProposals();
    onComposed_ = composition_.Changed.connect([this] { DoEvent(Changed); });
    onChanged_ = combo.Changed.connect([this] { DoEvent(Changed); });
    onPicked_ = combo.SelectionChanged.connect([this] { DoEvent(SelectionChanged); });
    onEntered_ = combo.Activated.connect([this] { DoEvent(Entered); });
}

void ComboBoxVM::SetText(const QString& text) {
    // Don't set the same text again, because that would move the cursor.
    if (Text() == text)
        return;
    Control().setEditText(text);
    // Show the beginning of a long text. While the user is typing, the cursor must stay at the end.
    if (!Control().hasFocus())
        ScrollTextToStart();
}

void ComboBoxVM::ScrollTextToStart() {
    Control().lineEdit()->setCursorPosition(0);
}

void ComboBoxVM::SetSelectedIndex(int index) {
    if (const auto& proposals = Control().Proposals(); index >= 0 && index < proposals.size())
        SetText(proposals[index]);
}

void ComboBoxVM::SetPlaceholder(const QString& text) {
    Control().lineEdit()->setPlaceholderText(text);
}

} // namespace Velmora
