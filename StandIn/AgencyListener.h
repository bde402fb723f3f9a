#pragma once

#include "StandIn/AgencyMessages.h"

#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

namespace Velmora {

class AgencyServer;

/// The sockets of an AgencyServer. It lives on the server's thread.
///
/// Written by hand, since the HTTP servers that one can install know only how to answer well.
class AgencyListener : public QObject {
public:
    explicit AgencyListener(AgencyServer& server) : server_(server) {}

    /// Returns the port, or 0 and the failure.
    quint16 Listen(quint16 port, QString& failure);
    void Release();

private:
    /// What has come in on a connection and is no whole request yet.
    struct Incoming {
        QByteArray bytes = {};
        std::optional<AgencyRequest> request = {};
        qsizetype bodySize = 0;
    };

    struct Held {
        QPointer<QTcpSocket> socket;
        QByteArray method;
        AgencyAnswer answer;
    };

    void Read(QTcpSocket* socket, Incoming& incoming);
    static bool ReadHead(Incoming& incoming);
    static void Send(QTcpSocket* socket, const QByteArray& method, const AgencyAnswer& answer);

    AgencyServer& server_;
    QTcpServer* tcp_ = nullptr;
    std::vector<Held> held_;
};

} // namespace Velmora
