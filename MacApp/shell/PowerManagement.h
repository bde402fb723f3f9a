#pragma once

#include "base/Task.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QObject>

#include <functional>

namespace Velmora {

/// Keeps the computer awake and shuts it down, through the system's login manager (systemd-logind). No function of this
/// class waits for an answer.
class PowerManagement {
public:
    /// `bus` opens the connection to D-Bus. It runs on the pool, because it blocks its thread until D-Bus answers.
    explicit PowerManagement(std::function<QDBusConnection()> bus = QDBusConnection::systemBus)
        : connectToBus_(std::move(bus)) {}

    /// Keeps the computer awake until AllowSleep has been called as often as this function. An upload and a sync may
    /// need this at the same time.
    void PreventSleep(const QString& reason);
    void AllowSleep();

    void ShutDownComputer();

private:
    using AnswerHandler = std::function<void(const QDBusMessage&)>;

    void CallLoginManager(const QString& method, const QVariantList& arguments, AnswerHandler onAnswer);
    Task<> SendAsync(QDBusMessage call, AnswerHandler onAnswer);

    std::function<QDBusConnection()> connectToBus_;
    /// Makes the calls run one after the other, so that at most one thread of the pool waits for D-Bus.
    std::shared_ptr<AsyncMutex> connectionMutex_ = std::make_shared<AsyncMutex>();
    int preventSleepCount_ = 0;
    /// The computer stays awake as long as this file descriptor is open.
    QDBusUnixFileDescriptor sleepLock_;
    /// The parent of all calls that wait for an answer. When it is destroyed, their answers are ignored.
    QObject callOwner_;
};

} // namespace Velmora
