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

protected:
    /// A placeholder stands in for the selected item, as for records that differ.
    void initStyleOption(QStyleOptionComboBox* option) const override;
};

} // namespace Velmora
