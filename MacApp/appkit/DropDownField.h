#pragma once

#include <QComboBox>
#include <QWheelEvent>

namespace Velmora {

/// What the fields share that open a list of items.
class DropDownField : public QComboBox {
public:
    using QComboBox::QComboBox;

    /// Chooses the item that keys have led to in the open list, whatever lies under the mouse.
    void ActivateKeyboardItem();

    void showPopup() override;

protected:
    /// Text is typed into the open list. Returns false for keys that the list itself takes.
    virtual bool HandleListKey(QKeyEvent& key) = 0;

    /// In the open list Tab goes on to the next field, too.
    bool eventFilter(QObject* list, QEvent* event) override;

    /// The wheel is for the form that the field is in.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

    /// Where keys have led to, in the open list without choosing it yet.
    int keyboardIndex_ = -1;

private:
    /// What the list was opened over.
    int indexAtOpening_ = -1;
};

} // namespace Velmora
