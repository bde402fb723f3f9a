#pragma once

#include "base/Event.h"

#include <QPushButton>

namespace Velmora {

/// A push button. While it has the keyboard focus, Return presses it, and not the window's default button.
///
/// Dynamic properties change the button:
/// - `accent` fills it with the accent colour.
/// - `active` makes it green. This marks the open account.
/// - `startsAndCancels` is for a button that starts an operation and then cancels it. A double click counts as one
///   click, because the second one would cancel. A click doesn't focus the button, because the next Return would
///   cancel.
class NSButton : public QPushButton {
public:
    explicit NSButton(QWidget* parent = nullptr);

    /// The user pressed the button.
    Event<> Activated;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
};

} // namespace Velmora
