#include "appkit/NSApplication.h"

#include "appkit/Guard.h"

#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QUrl>

namespace Velmora {

namespace {

bool BringsFiles(const QEvent& event) {
    switch (event.type()) {
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return std::ranges::any_of(static_cast<const QDropEvent&>(event).mimeData()->urls(), &QUrl::isLocalFile);
    default:
        return false;
    }
}

} // namespace

NSApplication::NSApplication(int& argc, char** argv) : QApplication(argc, argv) {
    // Nobody who types a name into a list with one finger is to begin it anew.
    setKeyboardInputInterval(1000);
}

bool NSApplication::notify(QObject* receiver, QEvent* event) {
    // The letters that open menus are underlined while Alt is held (see ThemeStyle).
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt && activeWindow())
        activeWindow()->update();
    // The main window takes files before any widget in it can. A text field would take their names as text.
    if (BringsFiles(*event) && receiver->isWidgetType()) {
        event->ignore();
        return true;
    }
    if (clicks_.AreMeantElsewhere(*receiver, *event))
        return true;
    bool handled = true;
    Guarded([&] { handled = QApplication::notify(receiver, event); });
    return handled;
}

} // namespace Velmora
