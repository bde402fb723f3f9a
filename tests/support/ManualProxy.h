#pragma once

#include "StandIn/AgencyServer.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <list>

namespace Velmora {

/// Stands before the portal and its storage, and lets no request or answer pass by itself, so that a test always plays
/// alike.
class ManualProxy {
public:
    struct Request {
        QTcpSocket* socket;
        QByteArray bytes;
        /// The portal has done it, and this is held back.
        QByteArray answer = {};

        /// "PUT batches/10000001/contributions/10000002", "PUT storage/10000002/parts/1"
        QString Name() const;
    };

    /// The server must not have been asked for anything yet.
    explicit ManualProxy(AgencyServer& agency);

    /// From now on the clients speak to the portal through this line.
    void RedirectClients() const;

    /// The requests that wait and whose caller hasn't given up.
    size_t CountWaitingRequests();

    /// Appends what has arrived to those that wait. What was sent together gets an order that doesn't depend on any
    /// thread.
    void CollectArrived();

    /// Has the stand-in do it, and returns its answer.
    QByteArray ForwardToStandIn(const Request& request);

    /// Without an answer, the connection ends.
    static void Answer(const Request& request, const QByteArray& answer);

    /// Ends the connection without a word. The caller may take that for a request that never arrived.
    static void DropConnection(const Request& request) { request.socket->disconnectFromHost(); }

    std::list<Request> waitingRequests;

private:
    std::list<Request> arrivedRequests_;
    QTcpServer server_;
    const quint16 standInPort_;
};

} // namespace Velmora
