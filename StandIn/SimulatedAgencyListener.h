#pragma once

#include "StandIn/AgencyMessages.h"

#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

#include <chrono>

namespace Velmora {

class SimulatedAgency;
class SelfSignedCertificate;

/// Accepts the connections to a SimulatedAgency, on the server's thread.
///
/// This class parses HTTP itself: the available HTTP server libraries can't send the broken answers that tests need.
class SimulatedAgencyListener : public QObject {
public:
    explicit SimulatedAgencyListener(SimulatedAgency& server) : server_(server) {}

    /// Listens at this port, or at a free one if `port` is 0. Returns the port. If it can't listen, returns 0 and sets
    /// `failure`.
    quint16 Listen(quint16 port, QString& failure);
    quint16 ListenSecurely(const std::shared_ptr<SelfSignedCertificate>& certificate, QString& failure);
    void SendHeldAnswers();
    void Throttle(double bytesPerSecond, int latencyMilliseconds);

private:
    using Time = std::chrono::steady_clock;

    /// What has arrived on a connection, but doesn't form a complete request yet.
    struct ConnectionState {
        QByteArray bytes = {};
        /// A request whose header has arrived, but whose body is still incomplete.
        std::optional<AgencyRequest> request = {};
        qsizetype bodySize = 0;
        Time::time_point requestStartedAt = {};
        /// How many requests have arrived. Only counted while SimulatedAgency::maxAnswersPerConnection sets a limit.
        int requestCount = 0;
    };

    /// An answer that is sent only when the test calls SimulatedAgency::SendHeldAnswers.
    struct HeldAnswer {
        QPointer<QTcpSocket> socket;
        QByteArray method;
        AgencyAnswer answer;
    };

    quint16 StartServer(QTcpServer* tcp, quint16 port, QString& failure);
    /// Returns how long to wait before sending an answer, so that the connection seems as slow as Throttle demands.
    /// `bytes` is the size of the request and its answer.
    std::chrono::milliseconds GetSimulatedNetworkDelay(Time::time_point startedAt, qsizetype bytes);
    void ReadRequests(QTcpSocket* socket, ConnectionState& connection);
    static bool ReadRequestHeader(ConnectionState& connection);
    static void SendAnswer(QTcpSocket* socket, const QByteArray& method, const AgencyAnswer& answer);

    SimulatedAgency& server_;
    std::vector<std::shared_ptr<SelfSignedCertificate>> certificates_;
    double bytesPerSecond_ = 0;
    std::chrono::milliseconds latency_ = {};
    /// When the simulated slow connection will be free for the next large message.
    Time::time_point bandwidthFreeAt_;
    std::vector<HeldAnswer> heldAnswers_;
};

} // namespace Velmora
