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

    /// True if this is a press of a key that the user still holds, but Qt hasn't marked it as a repeat. On X11, a held
    /// key sends a release before each further press. Qt recognises the repeat only if the press has already arrived
    /// when Qt reads the release. An unmarked repeat has the same time as its release.
    bool IsUnmarkedRepeat(const QObject& receiver, const QEvent& event);

    ClickFilter clickFilter_;
    /// True if the last key event from the window system was a press of Alt.
    bool altIsLatestKey_ = false;
    /// The key that was released last, and the time of its release.
    std::pair<int, quint64> lastRelease_;
};

} // namespace Velmora
