#pragma once

#include <QAction>
#include <QMenu>

#include <functional>

namespace Velmora {

/// A menu command. It is disabled while it has no action.
class NSMenuItem : public QAction {
public:
    explicit NSMenuItem(QObject* parent = nullptr);

    /// Sets the title. An `&` in it is shown, and doesn't make the next letter a shortcut.
    void SetTitle(const QString& title);

    /// Sets the function that runs when the user chooses the command.
    void SetAction(std::function<void()> action);

private:
    std::function<void()> action_;
};

class NSMenu : public QMenu {
public:
    using QMenu::QMenu;

    /// Sets the title. Alt with its first letter opens the menu.
    void SetTitle(const QString& title);
};

} // namespace Velmora
