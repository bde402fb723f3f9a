#pragma once

#include <QStringList>

namespace Velmora {

/// Simulates a drive that has stopped responding, such as a network drive without a connection. Every thread that
/// opens, checks or closes a file in the given folder is blocked until the test calls Resume.
///
/// The main thread is an exception, since the test itself runs on it. It can open and check these files, but each
/// access is recorded: on a real drive, it could freeze the program's windows. Tests check with TakeMainThreadAccesses
/// that there was none.
class HungDrive {
public:
    enum class Kind {
        /// Every access to a file is blocked.
        Dead,
        /// Files can be read and written. Only fsync is blocked, the call with which the program waits until a file is
        /// really on the disk.
        Slow
    };

    explicit HungDrive(const QString& folder, Kind kind = Kind::Dead);
    ~HungDrive();
    HungDrive(const HungDrive&) = delete;
    HungDrive& operator=(const HungDrive&) = delete;

    /// Lets the blocked threads continue. From now on, the drive responds.
    void Resume();

    /// Returns how many threads are blocked.
    static int GetWaitingCount();

    /// Returns the main thread's accesses since the last call of this function, such as "open /tmp/drive/a.jpg". To
    /// find the code that caused them, set a breakpoint in `RecordMainThreadAccess`.
    static QStringList TakeMainThreadAccesses();

    /// Returns the files on the drive for which the program has called fsync. Only these would surely survive a power
    /// cut.
    static QStringList GetFlushedFiles();
};

} // namespace Velmora
