#pragma once

#include "operations/Macros.h"
#include "support/TestWorld.h"

#include <QTest>
#include <QWheelEvent>
#include <QWidget>

namespace Velmora {

/// Opens the account in the data folder of this test. The account is empty, unless the test has already saved something
/// there.
void OpenAccount();

/// The base class of tests that use windows. It opens an empty account.
class DesktopTest : public TestWorld {
protected:
    DesktopTest() {
        Macros::Init();
        OpenAccount();
    }

    ~DesktopTest() override {
        WaitForPoolWork();
        Macros::Close();
    }

    /// Returns the widget with this name. Throws an exception if the window has none.
    template <typename Widget>
    static Widget& Find(const QWidget& window, const char* name) {
        auto* found = dynamic_cast<Widget*>(window.findChild<QWidget*>(QString::fromLatin1(name)));
        if (!found)
            throw Exception(QStringLiteral("There is no widget ") + name);
        return *found;
    }

    /// Turns the mouse wheel down while the pointer is over this widget.
    static void ScrollOver(QWidget& widget) {
        const QPointF position = widget.rect().center();
        QWheelEvent turn(position, widget.mapToGlobal(position), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&turn);
        // Don't use sendEvent, which would mark this as an event of the program. Qt doesn't pass such events on to the
        // parent widget.
        qApp->notify(&widget, &turn);
    }
};

} // namespace Velmora
