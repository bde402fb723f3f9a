#include "appkit/DropDownField.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>

namespace Velmora {

void DropDownField::ChooseItemHighlightedByKeyboard() {
    if (keyboardIndex_ == std::exchange(indexAtOpening_, keyboardIndex_))
        return;
    setCurrentIndex(keyboardIndex_);
    Q_EMIT activated(keyboardIndex_);
}

void DropDownField::showPopup() {
    // Look for the text of an editable field: its currentIndex() is still the last chosen item, even if the user has
    // typed another text since.
    keyboardIndex_ = indexAtOpening_ = isEditable() ? findText(currentText()) : currentIndex();
    view()->installEventFilter(this);
    // The field may have a background colour, for example because the edited records have different values. This colour
    // says nothing about the items, so give them the normal colours.
    QPalette applicationPalette = QApplication::palette();
    // Mark all colours as set explicitly. Otherwise the list would inherit those of the field.
    applicationPalette.setResolveMask(~QPalette::ResolveMask(0));
    view()->setPalette(applicationPalette);
    QComboBox::showPopup();
    // Highlight the field's item. If the field has none, Qt would highlight the first item, or since Qt 6.8 the one
    // that was highlighted last time.
    view()->setCurrentIndex(model()->index(keyboardIndex_, modelColumn()));
}

bool DropDownField::eventFilter(QObject* list, QEvent* event) {
    const bool isShortcutOverride = event->type() == QEvent::ShortcutOverride;
    if ((!isShortcutOverride && event->type() != QEvent::KeyPress) || !view()->isVisible())
        return false;
    auto& key = static_cast<QKeyEvent&>(*event);
    if (isShortcutOverride) {
        const bool onlyCloses =
            key.key() == Qt::Key_F4 || (key.key() == Qt::Key_Down && key.modifiers().testFlag(Qt::AltModifier));
        // Let F4 and Alt+Down close the list without choosing an item. Since version 6.8, Qt would also choose the
        // highlighted item.
        if (onlyCloses)
            hidePopup();
        return onlyCloses;
    }
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) {
        ChooseItemHighlightedByKeyboard();
        hidePopup();
        return QComboBox::event(event);
    }
    if (HandleListKey(key))
        return true;
    // Return arrives here only if no item is highlighted, and Escape only since Qt 6.8. Both just close the list.
    if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Escape) {
        hidePopup();
        return true;
    }
    const QModelIndex previousItem = view()->currentIndex();
    list->event(event);
    if (view()->currentIndex() != previousItem)
        keyboardIndex_ = view()->currentIndex().row();
    return true;
}

} // namespace Velmora
