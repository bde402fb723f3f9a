#pragma once

#include "StandIn/SimulatedAgency.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

namespace Velmora {

/// Forwards the connections between the program and the stand-in. A test can break them at any moment, also in the
/// middle of a file.
class InterruptibleProxy {
public:
    explicit InterruptibleProxy(SimulatedAgency& agency) : target_(quint16(QUrl(agency.Address()).port())) {
        Reconnect();
        agency.PointAddressToProxy(port_);
        QObject::connect(&server_, &QTcpServer::newConnection, [this] {
            QTcpSocket* client = server_.nextPendingConnection();
            auto* server = new QTcpSocket(client);
            server->connectToHost(QHostAddress::LocalHost, target_);
            server->waitForConnected();
            for (const auto& [from, to] : {std::pair{client, server}, {server, client}}) {
                QObject::connect(from, &QTcpSocket::readyRead, [from, to] { to->write(from->readAll()); });
                QObject::connect(from, &QTcpSocket::disconnected, to, &QTcpSocket::disconnectFromHost);
            }
        });
    }

    /// Breaks all connections, and refuses new ones until Reconnect.
    void Disconnect() {
        server_.close();
        for (QTcpSocket* socket : server_.findChildren<QTcpSocket*>())
            socket->abort();
    }

    void Reconnect() {
        if (!server_.listen(QHostAddress::LocalHost, port_))
            throw Exception("The proxy can't listen: " + server_.errorString());
        port_ = server_.serverPort();
    }

private:
    const quint16 target_;
    quint16 port_ = 0;
    QTcpServer server_;
};

} // namespace Velmora
