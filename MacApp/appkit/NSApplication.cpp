#include "appkit/NSApplication.h"

#include "appkit/Guard.h"

#include <QKeyEvent>
#include <QWidget>

namespace Velmora {

NSApplication::NSApplication(int& argc, char** argv) : QApplication(argc, argv) {
    // Nobody who types a name into a list with one finger is to begin it anew.
    setKeyboardInputInterval(1000);
}

bool NSApplication::notify(QObject* receiver, QEvent* event) {
    // The letters that open menus are underlined while Alt is held (see ThemeStyle).
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt && activeWindow())
        activeWindow()->update();
    bool handled = true;
    Guarded([&] { handled = QApplication::notify(receiver, event); });
    return handled;
}

} // namespace Velmora
