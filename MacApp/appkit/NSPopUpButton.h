#pragma once

#include "base/Event.h"

#include <QApplication>
#include <QComboBox>
#include <QElapsedTimer>
#include <QWheelEvent>

namespace Velmora {

/// A button that shows one of several items and lets the user pick another.
class NSPopUpButton : public QComboBox {
public:
    explicit NSPopUpButton(QWidget* parent = nullptr);

    /// The user picked an item, be it the one that was shown.
    Event<> Activated;

    /// Chooses the item that keys have led to in the open list, whatever lies under the mouse.
    void TakeTyped();

    void showPopup() override;
    void hidePopup() override;

    /// Gives a field's list the usual colours. What the ground of the field tells doesn't hold for its items.
    static void ResetListColors(const QComboBox& field);

protected:
    /// Letters search the list, and a space goes on with the search: it opens the list only when none is under way.
    void keyPressEvent(QKeyEvent* event) override;

    /// In the open list, too. Tab goes on to the next field from there.
    bool eventFilter(QObject* list, QEvent* event) override;

    /// The wheel is for the form that the button is in.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

    /// A placeholder stands in for the selected item, as for records that differ.
    void initStyleOption(QStyleOptionComboBox* option) const override;

private:
    bool IsSearching() const {
        return lastLetter_.isValid() && lastLetter_.elapsed() < QApplication::keyboardInputInterval();
    }

    bool IsForSearch(const QKeyEvent& key) const;
    /// Goes on from an item to the one that the letters so far lead to, or back to where the first of them was typed.
    void Search(const QString& letter, int from);

    QElapsedTimer lastLetter_;
    QString typed_;
    int beforeTyping_ = -1;
    /// Where the keys have led to, in the open list without choosing it yet.
    int found_ = -1;
    /// What the list was opened over.
    int opened_ = -1;
};

} // namespace Velmora
