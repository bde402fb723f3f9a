#pragma once

#include "base/Clock.h"
#include "operations/QueueMacro.h"

#include <QSet>
#include <QUuid>

namespace Velmora {

class Batch;

/// Sends the portal the new name, note or event type of batches that it has already.
class Macro_UpdateBatches final : public QueueMacro<QUuid> {
public:
    Macro_UpdateBatches();

    void Request(const QUuid& batchID) { Request({batchID}, false); }

    /// For all batches with changes that wait to be sent.
    void RequestIfNeeded();

    /// For those that failed in a way that may pass.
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

    QSet<QUuid> batchesToRetry_;
    /// The ticks that may still retry.
    int retriesLeft_ = 0;
    const qint64 startedAt_ = Clock::Current().MonotonicMs();
    Timer retryTimer_;
    Connection onCredentialsChanged_;
    /// Only then is the user's name known.
    Connection onSignedIn_;
};

} // namespace Velmora
