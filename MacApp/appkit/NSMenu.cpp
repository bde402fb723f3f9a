/*
 * Runs a replaceable function for each menu command, and shows ampersands in titles as plain
 * characters.
 */
#include "appkit/NSMenu.h"

#include "appkit/ControlText.h"
#include "appkit/Guard.h"

namespace Velmora {

NSMenuItem::NSMenuItem(QObject* parent) : QAction(parent) {
    setEnabled(false);
    ConnectCatchingExceptions(this, &QAction::triggered, this, [this] {
        // Copy the action, because it may call SetAction and replace itself.
        const auto action = action_;
        if (action)
            action();
    });
}

void NSMenuItem::SetTitle(const QString& title) {
    setText(EscapeAmpersands(title));
}

void NSMenuItem::SetAction(std::function<void()> action) {
    action_ = std::move(action);
    // An empty function disables the command again.
    setEnabled(bool(action_));
}

void NSMenu::SetTitle(const QString& title) {
    // Escape before adding the shortcut marker: "R&D" becomes "&R&&D", so Alt+R opens the menu.
    setTitle('&' + EscapeAmpersands(title));
}

} // namespace Velmora
