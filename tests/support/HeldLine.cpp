#include "support/HeldLine.h"

#include "runtime/Deployment.h"
#include "runtime/Singleton.h"

#include <QHostAddress>
#include <QRegularExpression>

namespace Velmora {

namespace {

/// Whether a message has come to its end.
bool IsWhole(QIODevice& device) {
    static const QRegularExpression length(R"(Content-Length: (\d+))", QRegularExpression::CaseInsensitiveOption);
    const QByteArray start = device.peek(16'384);
    const auto end = start.indexOf("\r\n\r\n");
    // Without a Content-Length, the captured text is empty and counts as 0, so the message ends at
    // the blank line.
    return end >= 0
           && device.bytesAvailable() >= end + 4 + length.match(QString(start.left(end))).captured(1).toLongLong();
}

} // namespace

QString HeldLine::Request::Name() const {
    static const QRegularExpression root(" /(portal/api/)?");
    return QString(bytes.left(bytes.indexOf(" HTTP"))).section('?', 0, 0).replace(root, " ");
}

HeldLine::HeldLine(AgencyServer& agency) : back_(quint16(QUrl(agency.Address()).port())) {
    front_.listen(QHostAddress::LocalHost);
    QObject::connect(&front_, &QTcpServer::newConnection, [this] {
        QTcpSocket* socket = front_.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] {
            if (IsWhole(*socket))
                arrived_.push_back({socket, socket->readAll()});
        });
    });
    agency.Deploy();
    agency.StandBehind(front_.serverPort());
}

void HeldLine::Deploy() const {
    auto deployment = Deployment::Current();
    for (QString* address : {&deployment.addresses.MapKRTAPI, &deployment.addresses.UploadProxy}) {
        QUrl url(*address);
        url.setPort(front_.serverPort());
        *address = url.toString();
    }
    Deployment::Use(deployment);
    Singletons::DropAll();
}

// An answered request still counts while its connection is open and it remains in a list.
size_t HeldLine::Count() {
    for (auto* list : {&waiting, &arrived_})
        list->remove_if([](const Request& r) { return r.socket->state() != QTcpSocket::ConnectedState; });
    return waiting.size() + arrived_.size();
}

void HeldLine::TakeIn() {
    // Only the new requests are sorted. Those already in `waiting` stay ahead of them.
    arrived_.sort([](const Request& a, const Request& b) { return a.bytes < b.bytes; });
    waiting.splice(waiting.end(), arrived_);
}

QByteArray HeldLine::Ask(const Request& request) {
    QTcpSocket back;
    back.connectToHost(QHostAddress::LocalHost, back_);
    back.write(request.bytes);
    // The loop also ends when waitForReadyRead fails, after a time-out or a closed connection, so
    // the result may be incomplete or empty.
    while (!IsWhole(back) && back.waitForReadyRead()) {
    }
    return back.readAll();
}

void HeldLine::Answer(const Request& request, const QByteArray& answer) {
    // Something must have come before the end, or the request would be sent again at once.
    request.socket->write(answer.isEmpty() ? "HTTP/1.1 200 Fine\r\nContent-Length: 9\r\n\r\n{" : answer);
    request.socket->flush();
    if (answer.isEmpty())
        request.socket->disconnectFromHost();
}

} // namespace Velmora
