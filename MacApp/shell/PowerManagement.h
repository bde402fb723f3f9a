#pragma once

#include <QDBusConnection>
#include <QDBusUnixFileDescriptor>
#include <QObject>

#include <functional>

namespace Velmora {

/// Sleep and shutdown of the machine, through its login manager. Nothing here waits for an answer.
class PowerManagement {
public:
    /// The bus is connected when it is first needed.
    explicit PowerManagement(std::function<QDBusConnection()> bus = QDBusConnection::systemBus)
        : bus_(std::move(bus)) {}

    /// Counts its holders, since an upload and a sync can overlap.
    void PreventSleep(const QString& reason);
    void AllowSleep();

    void Shutdown();

private:
    void Call(const QString& method, const QVariantList& arguments, std::function<void(const QDBusMessage&)> answered);

    std::function<QDBusConnection()> bus_;
    int holders_ = 0;
    /// The machine stays awake for as long as this is open.
    QDBusUnixFileDescriptor lock_;
    /// Owns the calls that still wait for their answer.
    QObject calls_;
};

} // namespace Velmora
