#pragma once

#include "base/Event.h"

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

    void showPopup() override;

    /// Gives a field's list the usual colours. What the ground of the field tells doesn't hold for its items.
    static void ResetListColors(const QComboBox& field);

protected:
    /// Letters search the list, and a space goes on with the search: it opens the list only when none is under way.
    void keyPressEvent(QKeyEvent* event) override;

    /// The wheel is for the form that the button is in.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

    /// A placeholder stands in for the selected item, as for records that differ.
    void initStyleOption(QStyleOptionComboBox* option) const override;

private:
    QElapsedTimer lastLetter_;
    QString typed_;
};

} // namespace Velmora
