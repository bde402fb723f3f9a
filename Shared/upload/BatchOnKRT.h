#pragma once

#include "base/Task.h"
#include "runtime/AppEvent.h"

#include <QUuid>

namespace Velmora {

/// A batch's life on the portal. Each of these takes the batch as it is when the portal has answered, so that nothing
/// is undone that happened to it meanwhile. For a batch that is gone they do nothing.
class BatchOnKRT {
public:
    /// Makes a batch there that is ready here. Each attempt is a job in the history. One at a time for a batch.
    static Task<> CreateOnKRTWithRetriesAsync(QUuid batchID, std::stop_token stop);

    /// Stores what the portal says about a batch that it has.
    static Task<> UpdateFromKRT(QUuid batchID, std::stop_token stop);

    /// Also frees the places that broken contributions take in a full batch. Failures are only reported.
    static Task<> UpdateFromKRTAndCleanupIfNeededAsync(QUuid batchID, std::stop_token stop);

    /// Reports the releases that the portal has in the batch as this event. Failures are only reported.
    static Task<> LogReleases(QUuid batchID, AppEvent event, std::stop_token stop);

private:
    static Task<> CreateOnKRTAsync(QUuid batchID, std::stop_token stop);
};

} // namespace Velmora
