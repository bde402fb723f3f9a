#pragma once

#include "StandIn/AgencyServer.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <list>

namespace Velmora {

/// Receives the program's requests to the portal and its storage. Each request and each answer waits until the test
/// lets it pass, so a test always runs in the same order.
class ManualProxy {
public:
    struct Request {
        QTcpSocket* socket;
        QByteArray bytes;
        /// The portal's answer, if the request was forwarded, but the program hasn't got the answer yet.
        QByteArray answer = {};

        /// Returns the method and the path, such as "PUT batches/10000001/contributions/10000002" or "PUT
        /// storage/10000002/parts/1".
        QString Name() const;
    };

    /// Create the proxy before the program sends its first request: the stand-in's answers contain addresses, which
    /// must lead to the proxy.
    explicit ManualProxy(AgencyServer& agency);

    /// Makes the program send its requests for the portal and the storage to this proxy.
    void RedirectClients() const;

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
