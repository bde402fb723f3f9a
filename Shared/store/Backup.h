#pragma once

#include "base/DateTime.h"
#include "base/Task.h"

#include <vector>

namespace Velmora {

/// Keeps up to seven dated copies of the account's databases, spread over time, beside the one being made.
class Backup {
public:
    Backup();

    /// Makes a copy when one is due: an hour after the last one, if any database has been written since. Never fails;
    /// what goes wrong is reported and tried again after a minute.
    Task<> BackupIfNeeded();

    /// Which of these dates, in ascending order, to give up first: the one without which the smallest gap is left,
    /// measured by its age. So there are some of the last days, and one of each season. The oldest and the newest
    /// always stay.
    static int FindPruneCandidate(const DateTime& now, const std::vector<DateTime>& dates);

private:
    /// By the clock that never jumps.
    qint64 nextCheckAt_;
    quint64 lastFilesHash_ = 0;
};

} // namespace Velmora
