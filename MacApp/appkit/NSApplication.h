#pragma once

#include "appkit/ClickFilter.h"

#include <QApplication>

namespace Velmora {

/// The application object. It sees all input before the widgets do. Exceptions from event handlers end here (see
/// SetCaughtExceptionHandler).
class NSApplication final : public QApplication {
public:
    NSApplication(int& argc, char** argv);

    bool notify(QObject* receiver, QEvent* event) override;

private:
    /// True if this is a press of Alt that arrives after a later key, so that it must be ignored. While a screen reader
    /// runs, Qt sends each key to the screen reader first, and to the window only later. A late Alt would close the
    /// menu that Alt+F has just opened, or open the menu bar after Alt+K.
    bool IsAltPressOvertakenByOtherKey(const QObject& receiver, const QEvent& event);

    ClickFilter clickFilter_;
    /// True if the last key event from the window system was a press of Alt.
    bool altIsLatestKey_ = false;
};

} // namespace Velmora
