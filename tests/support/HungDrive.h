#pragma once

#include <QStringList>

namespace Velmora {

/// Makes a folder one of a drive that doesn't answer: whoever looks at a file in it waits until it wakes. Only the
/// main thread always gets its answer, and is written down for it: with a real drive the windows would hang.
class HungDrive {
public:
    /// One that is only slow answers at once, but not whoever waits until a file has reached it.
    enum class Kind { Dead, Slow };

    explicit HungDrive(const QString& folder, Kind kind = Kind::Dead);
    ~HungDrive();
    HungDrive(const HungDrive&) = delete;
    HungDrive& operator=(const HungDrive&) = delete;

    /// Answers all who wait, and whoever comes later.
    void Resume();

    /// How many wait.
    static int GetWaitingCount();

    /// What the main thread has looked at since it was last asked, and by which call. To find the place, let a debugger
    /// stop in `RecordMainThreadAccess`.
    static QStringList TakeMainThreadAccesses();

    /// The files in it that would outlive a power cut, since the drive was made.
    static QStringList GetFlushedFiles();
};

} // namespace Velmora
