#pragma once

#include "base/Event.h"

#include <QPushButton>

namespace Velmora {

/// A push button. With the property `accent` it is the one that the window is about.
class NSButton : public QPushButton {
public:
    explicit NSButton(QWidget* parent = nullptr);

    /// The user pressed it.
    Event<> Activated;
};

} // namespace Velmora
