#pragma once

#include "base/Clock.h"
#include "base/Task.h"

#include <QLockFile>

#include <memory>
#include <optional>

namespace Velmora {

class MainWindowController;

/// Brings the program up in its order, and down again.
class AppDelegate {
public:
    AppDelegate();
    ~AppDelegate();

    /// False when the program runs already on the same data. It says so then, and this one must end.
    bool WillFinishLaunching();

    /// Starts the launch, which goes on by itself once the event loop runs.
    void DidFinishLaunching();

    /// Saves everything and ends the program, whatever it is doing. With Env's restart flag set, a new one starts then.
    static void Terminate();

private:
    Task<> DidFinishLaunchingAsync();
    Task<> WillTerminate();

    std::optional<QLockFile> lock_;
    std::unique_ptr<MainWindowController> window_;
    bool terminating_ = false;
};

} // namespace Velmora
