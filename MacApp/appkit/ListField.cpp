#include "appkit/ListField.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>

namespace Velmora {

void ListField::TakeTyped() {
    if (found_ == std::exchange(opened_, found_))
        return;
    setCurrentIndex(found_);
    Q_EMIT activated(found_);
}

void ListField::showPopup() {
    found_ = opened_ = currentIndex();
    view()->installEventFilter(this);
    // What the ground of the field tells doesn't hold for the items.
    QPalette usual = QApplication::palette();
    // All of them count, or the list would take them from the field.
    usual.setResolveMask(~QPalette::ResolveMask(0));
    view()->setPalette(usual);
    QComboBox::showPopup();
}

bool ListField::eventFilter(QObject* list, QEvent* event) {
    if (event->type() != QEvent::KeyPress || !view()->isVisible())
        return false;
    auto& key = static_cast<QKeyEvent&>(*event);
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) {
        TakeTyped();
        hidePopup();
        return QComboBox::event(event);
    }
    if (TypeIntoList(key))
        return true;
    // Return comes here only where there is no item to choose.
    if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) {
        hidePopup();
        return true;
    }
    const QModelIndex before = view()->currentIndex();
    list->event(event);
    if (view()->currentIndex() != before)
        found_ = view()->currentIndex().row();
    return true;
}

} // namespace Velmora
