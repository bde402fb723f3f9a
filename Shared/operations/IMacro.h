#pragma once

#include <QString>

#include <algorithm>
#include <cmath>

namespace Velmora {

/// The interface of a background operation, such as a sync. The classes that do parts of its work use it to report
/// progress and messages to the user.
class IMacro {
public:
    virtual ~IMacro() = default;

    virtual bool Running() const = 0;
    virtual void SetRunning(bool running) = 0;

    /// The progress in percent.
    virtual int Progress() const = 0;
    virtual void SetProgress(int progress) = 0;

    void SetProgress(qsizetype done, qsizetype all) {
        SetProgress(int(std::nearbyint(100.0 * double(done) / double(std::max<qsizetype>(all, 1)))));
    }

    /// Shows the user what the operation is doing now. An empty text removes the message.
    virtual void ReportAction(const QString& action) = 0;

    /// Asks the current run to stop, and returns without waiting for its end.
    virtual void Cancel() = 0;
};

} // namespace Velmora
