#pragma once

#include "StandIn/AgencyMessages.h"

#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

#include <chrono>

namespace Velmora {

class AgencyServer;
class SelfSignedCertificate;

/// The sockets of an AgencyServer. It lives on the server's thread.
///
/// Written by hand, since the HTTP servers that one can install know only how to answer well.
class AgencyListener : public QObject {
public:
    explicit AgencyListener(AgencyServer& server) : server_(server) {}

    /// Returns the port, or 0 and the failure.
    quint16 Listen(quint16 port, QString& failure);
    quint16 ListenSecurely(const std::shared_ptr<SelfSignedCertificate>& certificate, QString& failure);
    void SendHeldAnswers();
    void Throttle(double bytesPerSecond, int latencyMilliseconds);

private:
    using Time = std::chrono::steady_clock;

    /// What has come in on a connection and is no whole request yet.
    struct ConnectionState {
        QByteArray bytes = {};
        std::optional<AgencyRequest> request = {};
        qsizetype bodySize = 0;
        Time::time_point requestStartedAt = {};
        /// On this connection.
        int requestCount = 0;
    };

    struct HeldAnswer {
        QPointer<QTcpSocket> socket;
        QByteArray method;
        AgencyAnswer answer;
    };

    quint16 StartServer(QTcpServer* tcp, quint16 port, QString& failure);
    /// How long the line would still need for an exchange of so many bytes.
    std::chrono::milliseconds GetDelay(Time::time_point startedAt, qsizetype bytes);
    void ReadRequests(QTcpSocket* socket, ConnectionState& connection);
    static bool ReadRequestHeader(ConnectionState& connection);
    static void SendAnswer(QTcpSocket* socket, const QByteArray& method, const AgencyAnswer& answer);

    AgencyServer& server_;
    std::vector<std::shared_ptr<SelfSignedCertificate>> certificates_;
    double bytesPerSecond_ = 0;
    std::chrono::milliseconds latency_ = {};
    Time::time_point bandwidthFreeAt_;
    std::vector<HeldAnswer> heldAnswers_;
};

} // namespace Velmora
