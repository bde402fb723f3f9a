#pragma once

#include "base/Event.h"

#include <QComboBox>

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
    /// A placeholder stands in for the selected item, as for records that differ.
    void initStyleOption(QStyleOptionComboBox* option) const override;
};

} // namespace Velmora
