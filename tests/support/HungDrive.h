#pragma once

#include <QStringList>

namespace Velmora {

/// Simulates a drive that doesn't respond: threads that access a file in this folder wait until the test calls Resume.
/// Only the main thread doesn't wait. Its accesses are recorded instead, because with a real drive they would freeze
/// the windows.
class HungDrive {
public:
    /// A dead drive blocks every access. A slow one only blocks fsync, which waits until a file is stored on the drive.
    enum class Kind { Dead, Slow };

    explicit HungDrive(const QString& folder, Kind kind = Kind::Dead);
    ~HungDrive();
    HungDrive(const HungDrive&) = delete;
    HungDrive& operator=(const HungDrive&) = delete;

    /// Ends all waits. From now on, the folder behaves normally.
    void Resume();

    /// Returns how many threads are waiting for the drive.
    static int GetWaitingCount();

    /// Returns the files that the main thread has accessed since the last call, each with the system function that it
    /// called. To find the code that does so, set a breakpoint in `RecordMainThreadAccess`.
    static QStringList TakeMainThreadAccesses();

    /// Returns the files in this folder that were stored with fsync, and would therefore survive a power cut.
    static QStringList GetFlushedFiles();
};

} // namespace Velmora
