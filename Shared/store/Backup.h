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

    /// Call this before each save. It does nothing in the first minute after the start of the program. The next call
    /// makes a backup. Later calls make at most one in each hour, and only if a database file has changed. If a backup
    /// fails, this is reported, not thrown, and calls try again after a minute.
    Task<> BackupIfNeeded();

    /// Returns the index of the backup to delete first, so that recent backups stay close together, and old ones far
    /// apart. `dates` must be in ascending order. The first and the last backup are never deleted.
    static int FindPruneCandidate(const DateTime& now, const std::vector<DateTime>& dates);

private:
    /// The earliest time for the next backup, in milliseconds of Clock::MonotonicMs. Changing the system's clock
    /// doesn't affect it.
    qint64 nextCheckAt_;
    /// The result of HashFileTimes at the last backup.
    quint64 lastFilesHash_ = 0;
};

} // namespace Velmora
