#pragma once

#include "base/Event.h"
#include "operations/IMacro.h"

#include <stop_token>

namespace Velmora {

/// The base of every background operation. There is one object of each for the whole run of the program (see Macros).
///
/// A run holds a `Run` for as long as it lasts:
///
///     Task<> Macro_Sync::SyncAsync() {
///         const Run run(*this);
///         co_await Delay(1000, run.Token());
///     }
class Macro : public IMacro {
public:
    Event<bool> StatusChanged;
    Event<int> Progressed;
    Event<const QString&> ActionChanged;
    /// Tells how a run ended that the user waits for, unless an alert says the same.
    Event<const QString&> Ended;

    Macro() = default;
    Q_DISABLE_COPY_MOVE(Macro)

    bool Running() const override { return running_; }

    /// Whether a run is under way that will come back to it. Running may also just mean that it waits for the user.
    bool HasActiveRun() const { return activeRuns_ > 0; }

    /// Raises StatusChanged when it differs.
    void SetRunning(bool running) override;

    int Progress() const override { return progress_; }

    /// Raises Progressed each time.
    void SetProgress(int progress) override;
    using IMacro::SetProgress;

    void ReportAction(const QString& action) override { ActionChanged(action); }

    void Cancel() override { stop_.request_stop(); }

    /// Whether the account's records are there to work with. If not, the user is told.
    static bool TestAndReportExecIsAllowed();

protected:
    /// Marks the operation as running until it goes out of scope, however that comes about. Cancel reaches the latest
    /// run alone.
    class Run {
    public:
        explicit Run(Macro& macro);

        ~Run();
        Q_DISABLE_COPY_MOVE(Run)

        const std::stop_token& Token() const { return token_; }

    private:
        Macro& macro_;
        std::stop_token token_;
    };

    /// A new source for one item or request of a run; Cancel reaches it from now on.
    std::stop_token NewStopToken();

    /// Reports the result of a run as its last action, and raises Ended.
    void ReportEnd(const QString& result);

private:
    bool running_ = false;
    int activeRuns_ = 0;
    int progress_ = 0;
    std::stop_source stop_;
};

} // namespace Velmora
