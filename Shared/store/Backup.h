#pragma once

#include "base/DateTime.h"
#include "base/Task.h"

#include <vector>

namespace Velmora {

/// Makes backups of the account's database files. Each backup is a folder that is named after its date. The latest
/// backup and up to seven older ones are kept.
class Backup {
public:
    Backup();

    /// Makes the first backup a minute after the start of the program, and then at most one in each hour, if a database
    /// file has changed. Call this before each save. Throws no exceptions: a failure is reported, and the next attempt
    /// follows after a minute.
    Task<> BackupIfNeeded();

    /// Returns the index of the backup to delete first. `dates` must be in ascending order. The result is the backup
    /// whose removal leaves the smallest gap, relative to the age of the gap. So recent backups stay close together,
    /// and old ones far apart. The first and the last backup are never deleted.
    static int FindPruneCandidate(const DateTime& now, const std::vector<DateTime>& dates);

private:
    /// The earliest time for the next backup, in milliseconds of Clock::MonotonicMs. Changing the system's clock
    /// doesn't affect it.
    qint64 nextCheckAt_;
    /// The result of HashFileTimes at the last backup.
    quint64 lastFilesHash_ = 0;
};

} // namespace Velmora
