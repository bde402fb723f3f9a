#pragma once

#include <QAction>
#include <QMenu>

#include <functional>

namespace Velmora {

/// A command of a menu. It can be chosen only while somebody listens to it.
class NSMenuItem : public QAction {
public:
    explicit NSMenuItem(QObject* parent = nullptr);

    /// Plain text: an `&` in it is shown as such.
    void SetTitle(const QString& title);

    /// What choosing it runs from now on.
    void SetAction(std::function<void()> action);

private:
    std::function<void()> action_;
};

class NSMenu : public QMenu {
public:
    using QMenu::QMenu;

    /// The title's first letter opens the menu together with Alt.
    void SetTitle(const QString& title);
};

} // namespace Velmora
