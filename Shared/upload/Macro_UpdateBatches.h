#pragma once

#include "base/Clock.h"
#include "operations/QueueMacro.h"

#include <QSet>
#include <QUuid>

namespace Velmora {

class Batch;

/// Sends the user's edits of batches to the portal. It runs when the user has edited a batch, and half a minute after
/// the program's start. New batches are created by BatchOnKRT.
///
/// If the portal doesn't answer, the update is tried again after some minutes and after the next sign-in. If the portal
/// refuses the edits three times, they are undone in the catalogue.
class Macro_UpdateBatches final : public QueueMacro<QUuid> {
public:
    Macro_UpdateBatches();

    /// Sends the edits of this batch.
    void Request(const QUuid& batchID) { Request({batchID}, false); }

    /// Sends the unsent edits of all batches.
    void RequestIfNeeded();

    /// Tries again to send the edits that couldn't be sent for a temporary reason.
    void RequestRetry();

protected:
    Task<> HandleAsync(QUuid batchID) override;
    bool CanHandleNext() override;
    void OnFinished() override;

private:
    void Request(const QList<QUuid>& batchIDs, bool isRetry);
    void ScheduleRetry();
    void OnRetryTimer();
    void HandleFailure(const Batch& batch, const std::exception_ptr& failure);

    /// The batches whose edits could not be sent to the portal for a temporary reason, such as a lost connection.
    QSet<QUuid> batchesToRetry_;
    /// How many times `retryTimer_` may still start a retry.
    int retriesLeft_ = 0;
    const qint64 startedAt_ = Clock::Current().MonotonicMs();
    Timer retryTimer_;
    Connection onCredentialsChanged_;
    /// Starts a retry after each sign-in. An automatic sign-in may leave the credentials as they are, so
    /// `onCredentialsChanged_` isn't enough.
    Connection onSignedIn_;
};

} // namespace Velmora
