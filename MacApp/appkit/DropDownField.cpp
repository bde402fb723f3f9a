#include "appkit/DropDownField.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>

namespace Velmora {

void DropDownField::ActivateKeyboardItem() {
    if (keyboardIndex_ == std::exchange(indexAtOpening_, keyboardIndex_))
        return;
    setCurrentIndex(keyboardIndex_);
    Q_EMIT activated(keyboardIndex_);
}

void DropDownField::showPopup() {
    // A chosen item stays the current one when another text is typed over it.
    keyboardIndex_ = indexAtOpening_ = isEditable() ? findText(currentText()) : currentIndex();
    view()->installEventFilter(this);
    // What the ground of the field tells doesn't hold for the items.
    QPalette applicationPalette = QApplication::palette();
    // All of them count, or the list would take them from the field.
    applicationPalette.setResolveMask(~QPalette::ResolveMask(0));
    view()->setPalette(applicationPalette);
    QComboBox::showPopup();
    // Qt would mark the first item where there is none, and from Qt 6.8 on what was marked the last time.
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
        // From Qt 6.8 on these would choose what is marked, too.
        if (onlyCloses)
            hidePopup();
        return onlyCloses;
    }
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) {
        ActivateKeyboardItem();
        hidePopup();
        return QComboBox::event(event);
    }
    if (HandleListKey(key))
        return true;
    // Return comes here only where there is no item to choose, and Escape from Qt 6.8 on, which would close the list by
    // itself.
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
