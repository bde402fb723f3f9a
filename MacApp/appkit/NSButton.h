#pragma once

#include "base/Event.h"

#include <QPushButton>

namespace Velmora {

/// A push button. With the property `accent` it is the one that the window is about. With `startsAndCancels` it takes a
/// double click for one, which would cancel what it has just started.
class NSButton : public QPushButton {
public:
    explicit NSButton(QWidget* parent = nullptr);

    /// The user pressed it.
    Event<> Activated;

protected:
    void mouseDoubleClickEvent(QMouseEvent* event) override;
};

} // namespace Velmora
