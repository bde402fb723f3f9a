#pragma once

#include "appkit/ClickFilter.h"

#include <QApplication>

namespace Velmora {

/// The application object. Whatever is thrown while an event is handled ends here (see SetGuardedFailureHandler).
class NSApplication final : public QApplication {
public:
    NSApplication(int& argc, char** argv);

    bool notify(QObject* receiver, QEvent* event) override;

private:
    /// While a screen reader runs, Qt sends each key to it first, and only later to the window. By then, another key
    /// may have followed. A late Alt would close the menu that Alt+F has just opened, or open the menu bar after Alt+K.
    bool IsLateAlt(const QObject& receiver, const QEvent& event);

    ClickFilter clickFilter_;
    /// Whether the latest key event that came from the user was the press of Alt.
    bool altIsLatestKey_ = false;
};

} // namespace Velmora
