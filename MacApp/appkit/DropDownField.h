#pragma once

#include <QComboBox>
#include <QWheelEvent>

namespace Velmora {

/// The common base class of fields that open a list of items.
class DropDownField : public QComboBox {
public:
    using QComboBox::QComboBox;

    /// Selects the item that the user has reached with the keyboard in the open list. The item under the mouse doesn't
    /// matter.
    void ChooseItemHighlightedByKeyboard();

    void showPopup() override;

protected:
    /// Handles a key that the derived class treats in its own way while the list is open, such as a letter. Returns
    /// false for all other keys.
    virtual bool HandleListKey(QKeyEvent& key) = 0;

    /// Handles all keys that the user presses in the open list, with the help of HandleListKey.
    bool eventFilter(QObject* list, QEvent* event) override;

    /// Ignores the mouse wheel, so that the form around the field scrolls.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

    /// The item that the user has reached with the keyboard. While the list is open, this item isn't selected yet.
    int keyboardIndex_ = -1;

private:
    /// The item that was selected when the list opened.
    int indexAtOpening_ = -1;
};

} // namespace Velmora
