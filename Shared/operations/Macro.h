#pragma once

#include "base/Event.h"
#include "operations/IMacro.h"

#include <stop_token>

namespace Velmora {

/// The base class of all background operations. There is one object of each operation (see Macros).
///
/// A coroutine that does the work creates a `Run`. The operation counts as running until the `Run` is destroyed:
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
    /// Raised with a text that screen readers announce: that a run has started, what it waits for, or its result.
    /// Screen readers also read alerts, so this event isn't raised if an alert reports the same.
    Event<const QString&> Announced;

    Macro() = default;
    Q_DISABLE_COPY_MOVE(Macro)

    bool Running() const override { return running_; }

    /// True while a `Run` of this operation exists. Running() can also be true without one: during a sign-in in the
    /// browser, for example, the operation only waits for the user.
    bool HasActiveRun() const { return activeRuns_ > 0; }

    /// Returns how often Running() has become true.
    int StartCount() const { return startCount_; }

    /// Raises StatusChanged if the value changes.
    void SetRunning(bool running) override;

    int Progress() const override { return progress_; }

    /// Raises Progressed even if the value stays the same.
    void SetProgress(int progress) override;
    using IMacro::SetProgress;

    void ReportAction(const QString& action) override { ActionChanged(action); }

    void Cancel() override { stop_.request_stop(); }

    /// Returns true if the catalogue is loaded. If it is still loading, an alert says so.
    static bool TestAndReportExecIsAllowed();

protected:
    /// Marks the operation as running for as long as this object exists. If several runs overlap, Cancel stops only the
    /// latest one, and Running() becomes false as soon as one of them ends.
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

    /// Returns a new token for one item or request. From now on, Cancel stops only the work that uses this token.
    std::stop_token NewStopToken();

    /// Shows this text where the user sees the progress of the operation, and raises Announced with it.
    void ShowAndAnnounce(const QString& text);

private:
    bool running_ = false;
    int startCount_ = 0;
    int activeRuns_ = 0;
    int progress_ = 0;
    std::stop_source stop_;
};

} // namespace Velmora
