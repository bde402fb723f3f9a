#pragma once

#include "base/Task.h"

#include <QWidget>

namespace Velmora {

/// Simulates a user of the whole program. Its functions are coroutines, so they continue while a dialog runs its own
/// event loop. Each function waits until its widget is visible and enabled, so that tests don't depend on the speed of
/// the computer. If the widget doesn't appear, the function throws an Exception that lists the texts on the screen.
///
///     co_await User::Click("toolCreateBatch");
///     co_await User::FillField("name", "Harbor");
///     co_await User::Press(Qt::Key_Return);
namespace User {

enum class Clicks { One, Double };

/// Waits until the condition is true. The description appears in the exception if that takes more than a minute.
Task<> WaitUntil(QString description, std::function<bool()> condition);

/// Returns the window that gets the input: the open dialog, or else the editor, or else the main window.
QWidget* GetFrontWindow();

/// Waits until the front window shows an enabled widget with this name, and returns it.
Task<QWidget*> WaitForWidget(QString name);
/// Waits until a label or button of the front window begins with this text.
Task<> WaitForText(QString text);
/// Waits until a row of the list shows all these texts.
Task<> WaitForRow(QString list, QStringList texts);

/// Clicks the widget with this name.
Task<> Click(QString name);
Task<> ClickSegment(QString name, int segment);
Task<> ClickRow(QString list, QString text, Clicks clicks = Clicks::One);
/// Clicks an entry of the menu bar.
Task<> ChooseFromMenuBar(QString menu, QString entry);

/// Presses a key in the focused widget.
Task<> Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {});
Task<> Type(QString text);
/// Clicks a field and replaces its text.
Task<> FillField(QString name, QString text);

/// Waits for an alert with this text, and closes it.
Task<> ConfirmAlert(QString text);
/// Types a path into the open file dialog, and confirms it.
Task<> ChooseFile(QString path);
Task<> DropFiles(QStringList paths);

} // namespace User

} // namespace Velmora
