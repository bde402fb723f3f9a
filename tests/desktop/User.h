#pragma once

#include "base/Task.h"

#include <QWidget>

namespace Velmora {

/// The eyes and hands of somebody who sits before the whole program. As a coroutine the user goes on while a dialog
/// runs its own event loop. Every step waits until its control is there to be used, so none depends on the machine's
/// speed; what never comes throws an Exception that tells what was to be seen in its place.
///
///     co_await User::Click("toolCreateBatch");
///     co_await User::Fill("name", "Harbor");
///     co_await User::Press(Qt::Key_Return);
namespace User {

enum class Clicks { One, Double };

Task<> WaitUntil(QString description, std::function<bool()> condition);

/// The window that takes the input: the latest dialog, or else the editor, or else the main window.
QWidget* GetFrontWindow();

/// Waits until the window in front shows this widget, enabled.
Task<QWidget*> WaitForWidget(QString name);
/// Waits until a label or a button of the window in front begins with this text.
Task<> WaitForText(QString text);
/// Waits until a row of the list shows all these texts.
Task<> WaitForRow(QString list, QStringList texts);

Task<> Click(QString name);
Task<> ClickSegment(QString name, int segment);
Task<> ClickRow(QString list, QString text, Clicks clicks = Clicks::One);
/// An entry of the main window's menu bar.
Task<> ChooseFromMenuBar(QString menu, QString entry);

/// To whatever has the keyboard.
Task<> Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {});
Task<> Type(QString text);
/// Clicks into a field, and types over what it holds.
Task<> FillField(QString name, QString text);

/// Reads the alert that comes, and closes it.
Task<> ConfirmAlert(QString text);
/// Types a path into the file chooser that comes.
Task<> ChooseFile(QString path);
Task<> DropFiles(QStringList paths);

} // namespace User

} // namespace Velmora
