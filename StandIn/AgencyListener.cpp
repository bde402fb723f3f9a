#include "StandIn/AgencyListener.h"

#include "StandIn/AgencyServer.h"

namespace Velmora {

quint16 AgencyListener::Listen(quint16 port, QString& failure) {
    tcp_ = new QTcpServer(this);
    tcp_->setListenBacklogSize(200);
    connect(tcp_, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket* socket = tcp_->nextPendingConnection()) {
            socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            connect(socket, &QTcpSocket::readyRead, this,
                    [this, socket, incoming = std::make_shared<Incoming>()] { Read(socket, *incoming); });
        }
    });
    if (!tcp_->listen(QHostAddress::LocalHost, port))
        failure = tcp_->errorString();
    return tcp_->serverPort();
}

void AgencyListener::Read(QTcpSocket* socket, Incoming& incoming) {
    incoming.bytes += socket->readAll();
    while (incoming.request || ReadHead(incoming)) {
        if (incoming.request->headers.Get("Expect") == "100-continue") {
            incoming.request->headers.Remove("Expect");
            socket->write("HTTP/1.1 100 Continue\r\n\r\n");
        }
        if (incoming.bytes.size() < incoming.bodySize)
            return;
        auto request = *std::exchange(incoming.request, {});
        request.body = incoming.bytes.first(incoming.bodySize);
        incoming.bytes.remove(0, incoming.bodySize);

        auto answer = server_.AnswerTo(request);
        if (answer.delivery == AgencyAnswer::Delivery::Held)
            held_.push_back({socket, request.method, std::move(answer)});
        else
            Send(socket, request.method, answer);
    }
}

bool AgencyListener::ReadHead(Incoming& incoming) {
    const auto end = incoming.bytes.indexOf("\r\n\r\n");
    if (end < 0)
        return false;
    auto lines = incoming.bytes.first(end).split('\n');
    incoming.bytes.remove(0, end + 4);
    const auto first = lines.takeFirst().split(' ');
    const auto address = QUrl::fromEncoded(first.value(1));
    AgencyRequest request{first.value(0), address.path().mid(1), QUrlQuery(address)};
    for (const auto& line : lines)
        if (const auto colon = line.indexOf(':'); colon > 0)
            request.headers.Add(line.first(colon), line.sliced(colon + 1).trimmed());
    incoming.bodySize = request.headers.Get("Content-Length").toLongLong();
    incoming.request = std::move(request);
    return true;
}

void AgencyListener::Release() {
    for (const auto& [socket, method, answer] : std::exchange(held_, {}))
        if (socket)
            Send(socket, method, answer);
}

void AgencyListener::Send(QTcpSocket* socket, const QByteArray& method, const AgencyAnswer& answer) {
    auto head = "HTTP/1.1 " + QByteArray::number(answer.status) + (answer.status < 400 ? " Fine" : " Trouble");
    for (const auto& [name, value] : answer.headers)
        head += "\r\n" + name + ": " + value;
    socket->write(head + "\r\nContent-Length: " + QByteArray::number(answer.body.size()) + "\r\n\r\n");
    if (answer.delivery == AgencyAnswer::Delivery::CutOff) {
        socket->write(answer.body.first(answer.body.size() / 2));
        socket->disconnectFromHost();
    } else if (method != "HEAD") {
        socket->write(answer.body);
    }
}

} // namespace Velmora
