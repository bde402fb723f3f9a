#pragma once

#include "base/Task.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QObject>

#include <functional>

namespace Velmora {

/// Sleep and shutdown of the machine, through its login manager. Nothing here waits for an answer.
class PowerManagement {
public:
    /// The bus is connected on the pool, when it is first needed: whoever connects waits for its answer.
    explicit PowerManagement(std::function<QDBusConnection()> bus = QDBusConnection::systemBus)
        : connectToBus_(std::move(bus)) {}

    /// Counts its holders, since an upload and a sync can overlap.
    void PreventSleep(const QString& reason);
    void AllowSleep();

    void Shutdown();

private:
    using AnswerHandler = std::function<void(const QDBusMessage&)>;

    void CallLoginManager(const QString& method, const QVariantList& arguments, AnswerHandler onAnswer);
    Task<> SendAsync(QDBusMessage call, AnswerHandler onAnswer);

    std::function<QDBusConnection()> connectToBus_;
    /// Keeps the calls in their order, and at most one thread waiting.
    std::shared_ptr<AsyncMutex> connectionMutex_ = std::make_shared<AsyncMutex>();
    int preventSleepCount_ = 0;
    /// The machine stays awake for as long as this is open.
    QDBusUnixFileDescriptor sleepLock_;
    /// Owns the calls that still wait for their answer.
    QObject callOwner_;
};

} // namespace Velmora
