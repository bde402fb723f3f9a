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

/// Brings the program up in its order, and down again. There is one.
class AppDelegate final : public QObject {
public:
    AppDelegate();
    ~AppDelegate() override;

    /// False when the program runs already on the same data. It says so then, and this one must end.
    bool WillFinishLaunching();

    /// Starts the launch, which goes on by itself while the event loop runs.
    void DidFinishLaunching();

    /// Saves everything and ends the program, whatever it is doing. With Env's restart flag set, a new one starts then.
    static void Terminate();

    /// Whether the desktop waits until all is saved. A dialog that came up now would hold up its logout.
    static bool IsSavingForDesktop();

    /// In the main window, if it is there yet.
    static void GoToUISection(UISection section, const QUuid& item);

    /// Closing the main window and Qt's own quit end the program as Terminate does.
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

    /// The desktop may end the program as soon as this returns, or let it go on.
    void SaveForDesktop();

    /// Tells the user why the program cannot run, and ends it.
    Task<> ExplainFailureAndQuitAsync(AppEvent event, std::exception_ptr failure);
    Task<> WillTerminate();

    QFile lockFile_;
    std::optional<TerminationSignals> terminationSignals_;
    std::optional<QtTranslation> qtTranslation_;
    WindowShortcuts shortcuts_;
    std::unique_ptr<MainWindowController> window_;
    Connection onEventReported_;
    bool isDataDamaged_ = false;
    bool unhandledExceptionShown_ = false;
    bool isTerminating_ = false;
    bool isSavingForDesktop_ = false;
};

} // namespace Velmora
