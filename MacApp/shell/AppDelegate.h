#pragma once

#include "base/Event.h"
#include "base/Task.h"
#include "runtime/UISection.h"
#include "shell/QtTranslation.h"
#include "shell/TerminationSignals.h"
#include "shell/WindowShortcuts.h"

#include <QFile>
#include <QObject>

#include <memory>
#include <optional>

namespace Velmora {

class MainWindowController;
enum class AppEvent;
enum class MenuCommand;
enum class UIEvent;

/// Starts and ends the application. There is only one object of this class.
class AppDelegate final : public QObject {
public:
    AppDelegate();
    ~AppDelegate() override;

    /// Returns false if another instance of the program has opened the same data. In this case, an alert has told the
    /// user, and this new process must end.
    bool WillFinishLaunching();

    /// Starts loading the account and opening the main window. This continues in the event loop, so call it before
    /// exec().
    void DidFinishLaunching();

    /// Saves everything and quits the program, even while dialogs are open or operations are running. If
    /// RestartRequested is set in Env, the program then starts again.
    static void Terminate();

    /// True while the desktop waits for the program to save, before a logout. A dialog that opened now would delay the
    /// logout.
    static bool IsSavingBeforeSystemLogout();

    /// Shows this section in the main window, with this record selected. Does nothing if the main window doesn't exist
    /// yet.
    static void GoToUISection(UISection section, const QUuid& item);

    /// Calls Terminate if the user closes the main window, or if Qt asks the program to quit. During a logout, also
    /// cancels dialogs that open.
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    Task<> DidFinishLaunchingAsync();
    Task<> InitRuntime();
    void OpenWindow();
    Task<> Launch();
    void AlertAboutLoadProblems() const;
    void SetMenuAction(MenuCommand command, UIEvent event, std::function<void()> action);
    void AttachMenuCommands();
    void OnUnhandledException(const std::exception_ptr& failure);

    /// Saves everything before a logout. Once this function has returned, the desktop may end the program. If the user
    /// cancels the logout, the program continues.
    void SaveBeforeSystemLogout();

    /// Tells the user why the program can't start, and quits it. If only this account is unreadable, the user can first
    /// choose another one.
    Task<> ExplainFailureAndQuitAsync(AppEvent event, std::exception_ptr failure);
    Task<> WillTerminate();

    /// Is locked while the program runs, so that no second instance can open the same data.
    QFile lockFile_;
    std::optional<TerminationSignals> terminationSignals_;
    std::optional<QtTranslation> qtTranslation_;
    WindowShortcuts shortcuts_;
    std::unique_ptr<MainWindowController> window_;
    Connection onEventReported_;
    /// True if a file of the catalogue was damaged when it was loaded.
    bool isDataDamaged_ = false;
    bool unhandledExceptionShown_ = false;
    bool isTerminating_ = false;
    bool isSavingBeforeSystemLogout_ = false;
};

} // namespace Velmora
