#include "controls/DropDownVM.h"

#include "appkit/ControlText.h"

namespace Velmora {

DropDownVM::DropDownVM(NSPopUpButton& button) : ControlAdapter(button), background_(button) {
    Control().clear();
    onActivated_ = button.Activated.connect([this] { DoEvent(SelectionChanged); });
}

void DropDownVM::AddItem(const QString& text) {
    const int selected = SelectedIndex();
    Control().addItem(text);
    // Qt selects the first item that is added to an empty list, so restore the selection.
    Control().setCurrentIndex(selected);
}

void DropDownVM::SetText(int index, const QString& text) {
    if (index >= 0 && index < ItemCount())
        Control().setItemText(index, text);
}

void DropDownVM::SetTooltip(int index, const QString& text) {
    if (index >= 0 && index < ItemCount())
        Control().setItemData(index, EscapeToolTip(text), Qt::ToolTipRole);
}

} // namespace Velmora
