/*
 * Operates menus through the popup that is currently open. ChooseFromMenu opens a menu, lets
 * ClickThrough follow the path of entries, closes the popups that remain, and then runs the events
 * that are due.
 */
#include "desktop/Menus.h"

#include "base/Exception.h"
#include "support/WaitFor.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMenu>
#include <QPointer>
#include <QScopeGuard>
#include <QTest>

namespace Velmora {

namespace {

QAction* FindEntry(const QMenu& menu, const QString& text) {
    QStringList entries;
    for (QAction* action : menu.actions()) {
        // Compare the text that the user sees, without the shortcut after the tab. "Copy &&
        // Paste\tCtrl+D" becomes "Copy & Paste".
        const QString shown = QString(action->text()).replace("&&", "&").section('\t', 0, 0);
        if (shown == text)
            return action;
        entries << shown;
    }
    throw Exception("No entry " + text + " among " + entries.join(", "));
}

void ClickThrough(const QStringList& path) {
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    for (const QString& text : path) {
        if (!menu)
            throw Exception("No menu opened for " + text);
        QAction* action = FindEntry(*menu, text);
        if (!action->isEnabled())
            throw Exception(text + " is disabled");
        // Activating an entry with a submenu opens that submenu, where the next text is searched.
        // After a plain entry, `menu` is null, so a longer path throws.
        if (action->menu())
            menu->setActiveAction(action);
        else
            QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
        menu = action->menu();
    }
}

} // namespace

void DoubleClick(QWidget& widget, QPoint position) {
    QTest::mouseClick(&widget, Qt::LeftButton, {}, position);
    // The double click may delete the widget, for example by closing its window. Then there is
    // nothing left to release the button on.
    const QPointer target(&widget);
    QTest::mouseDClick(&widget, Qt::LeftButton, {}, position);
    if (target)
        QTest::mouseRelease(&widget, Qt::LeftButton, {}, position);
}

void RightClick(QWidget& widget, QPoint position) {
    QContextMenuEvent event(QContextMenuEvent::Mouse, position, widget.mapToGlobal(position));
    QApplication::sendEvent(&widget, &event);
}

void ChooseFromMenu(const std::function<void()>& open, const QStringList& path) {
    open();
    {
        // This also runs if ClickThrough throws, so that no open popup catches the input of later
        // steps.
        const auto close = qScopeGuard([] {
            while (auto* menu = QApplication::activePopupWidget())
                menu->close();
        });
        ClickThrough(path);
    }
    // The chosen command runs only after the menu has closed.
    ProcessDueEvents();
}

} // namespace Velmora
