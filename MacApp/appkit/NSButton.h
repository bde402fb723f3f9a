#pragma once

#include "base/Event.h"

#include <QPushButton>

namespace Velmora {

/// A push button. Return presses it while it has the focus, whatever the window's default button is.
///
/// Two dynamic properties change it. `accent` fills it in the accent colour. `startsAndCancels` is for a button that
/// cancels what its last click has started: it counts a double click once, and a click gives it no focus, since the
/// next Return would cancel.
class NSButton : public QPushButton {
public:
    explicit NSButton(QWidget* parent = nullptr);

    /// The user pressed it.
    Event<> Activated;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
};

} // namespace Velmora
