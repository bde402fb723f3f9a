#include "appkit/NSApplication.h"

#include "appkit/Guard.h"

namespace Velmora {

NSApplication::NSApplication(int& argc, char** argv) : QApplication(argc, argv) {}

bool NSApplication::notify(QObject* receiver, QEvent* event) {
    bool handled = true;
    Guarded([&] { handled = QApplication::notify(receiver, event); });
    return handled;
}

} // namespace Velmora
