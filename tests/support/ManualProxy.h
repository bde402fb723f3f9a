#pragma once

#include "StandIn/SimulatedAgency.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <list>

namespace Velmora {

/// A proxy between the program and the stand-in. It holds back each request to the portal, and each answer, until the
/// test lets it pass. So requests that are sent at the same time are always answered in the same order.
class ManualProxy {
public:
    struct Request {
        QTcpSocket* socket;
        QByteArray bytes;
        /// The answer that waits to be sent to the program. Empty until there is one.
        QByteArray answer = {};

        /// Returns the method and the path, such as "PUT storage/10000002/parts/1".
        QString Name() const;
    };

    /// Create the proxy before the program sends its first request: the stand-in's answers contain addresses, which
    /// must lead to the proxy.
    explicit ManualProxy(SimulatedAgency& agency);

    /// Makes the program send its requests for the portal and the storage to this proxy.
    void RedirectProgramHere() const;

    /// Returns how many requests are waiting. Those that the program has cancelled are removed and don't count.
    size_t CountWaitingRequests();

    /// Moves the requests that have arrived to `waitingRequests`. Requests that are sent together may arrive in any
    /// order, so they are sorted.
    void CollectArrived();

    /// Forwards the request to the stand-in and returns its answer.
    QByteArray ForwardToStandIn(const Request& request);

    /// Sends an answer to the program. If `answer` is empty, the connection ends in the middle of an answer.
    static void Answer(const Request& request, const QByteArray& answer);

    /// Ends the connection without an answer. The program may conclude that the request never arrived.
    static void DropConnection(const Request& request) { request.socket->disconnectFromHost(); }

    /// The requests that the test can forward or answer next.
    std::list<Request> waitingRequests;

private:
    std::list<Request> arrivedRequests_;
    QTcpServer server_;
    const quint16 standInPort_;
};

} // namespace Velmora
