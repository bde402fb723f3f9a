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
        : bus_(std::move(bus)) {}

    /// Counts its holders, since an upload and a sync can overlap.
    void PreventSleep(const QString& reason);
    void AllowSleep();

    void Shutdown();

private:
    using Answered = std::function<void(const QDBusMessage&)>;

    void Call(const QString& method, const QVariantList& arguments, Answered answered);
    Task<> Send(QDBusMessage call, Answered answered);

    std::function<QDBusConnection()> bus_;
    /// Keeps the calls in their order, and at most one thread waiting.
    std::shared_ptr<Gate> connecting_ = std::make_shared<Gate>();
    int holders_ = 0;
    /// The machine stays awake for as long as this is open.
    QDBusUnixFileDescriptor lock_;
    /// Owns the calls that still wait for their answer.
    QObject calls_;
};

} // namespace Velmora
