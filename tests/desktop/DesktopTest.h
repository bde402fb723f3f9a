#pragma once

#include "operations/Macros.h"
#include "support/TestWorld.h"

#include <QTest>
#include <QWheelEvent>
#include <QWidget>

namespace Velmora {

/// Opens an account in Env's folders that has nothing in it yet.
void OpenNewAccount();

/// A test of windows, over an open account that has nothing in it yet.
class DesktopTest : public TestWorld {
protected:
    DesktopTest() {
        Macros::Init();
        OpenNewAccount();
    }

    ~DesktopTest() override {
        WaitForPoolWork();
        Macros::Close();
    }

    /// A widget of a window by its name in the form.
    template <typename Widget>
    static Widget& Find(const QWidget& window, const char* name) {
        auto* found = dynamic_cast<Widget*>(window.findChild<QWidget*>(QString::fromLatin1(name)));
        if (!found)
            throw Exception(QStringLiteral("There is no widget ") + name);
        return *found;
    }

    /// Turns the mouse wheel towards the user, over a widget.
    static void ScrollOver(QWidget& widget) {
        const QPointF position = widget.rect().center();
        QWheelEvent turn(position, widget.mapToGlobal(position), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&turn);
        // sendEvent would take it for the program's own, which goes to no other widget.
        qApp->notify(&widget, &turn);
    }
};

} // namespace Velmora
