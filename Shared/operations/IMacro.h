#pragma once

#include <QString>

#include <algorithm>
#include <cmath>

namespace Velmora {

/// A background operation as those see it that work on its behalf: what they report shows as its own.
class IMacro {
public:
    virtual ~IMacro() = default;

    virtual bool Running() const = 0;
    virtual void SetRunning(bool running) = 0;

    /// A percentage.
    virtual int Progress() const = 0;
    virtual void SetProgress(int progress) = 0;

    void SetProgress(qsizetype done, qsizetype all) {
        SetProgress(int(std::nearbyint(100.0 * double(done) / double(std::max<qsizetype>(all, 1)))));
    }

    /// Says what it is doing now. An empty text clears what is shown.
    virtual void ReportAction(const QString& action) = 0;

    /// Asks the current run to stop, and waits for nothing.
    virtual void Cancel() = 0;
};

} // namespace Velmora
