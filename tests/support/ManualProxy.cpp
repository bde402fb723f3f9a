#include "support/ManualProxy.h"

#include "runtime/Deployment.h"
#include "runtime/Singleton.h"

#include <QHostAddress>
#include <QRegularExpression>

namespace Velmora {

namespace {

/// True if a complete HTTP message has arrived.
bool IsMessageComplete(QIODevice& device) {
    static const QRegularExpression length(R"(Content-Length: (\d+))", QRegularExpression::CaseInsensitiveOption);
    // peek leaves the bytes in the device, so an incomplete message can be checked again later and
    // then read as a whole.
    const QByteArray start = device.peek(16'384);
    const auto end = start.indexOf("\r\n\r\n");
    // With the blank line at position 50 and a Content-Length of 9, the message is complete at 50
    // + 4 + 9 = 63 bytes.
    return end >= 0
           && device.bytesAvailable() >= end + 4 + length.match(QString(start.left(end))).captured(1).toLongLong();
}

} // namespace

QString ManualProxy::Request::Name() const {
    // "GET /portal/api/keywords/lookup?x=1 HTTP/1.1" becomes "GET keywords/lookup".
    static const QRegularExpression pathPrefix(" /(portal/api/)?");
    return QString(bytes.left(bytes.indexOf(" HTTP"))).section('?', 0, 0).replace(pathPrefix, " ");
}

ManualProxy::ManualProxy(SimulatedAgency& agency) : standInPort_(quint16(QUrl(agency.Address()).port())) {
    server_.listen(QHostAddress::LocalHost);
    QObject::connect(&server_, &QTcpServer::newConnection, [this] {
        QTcpSocket* socket = server_.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] {
            // Until the rest has come, the bytes stay in the socket and the next readyRead checks
            // again. A connection that stays open can deliver several requests, one after the
            // other.
            if (IsMessageComplete(*socket))
                arrivedRequests_.push_back({socket, socket->readAll()});
        });
    });
    // This is the agency's function, not the one of this class. `standInPort_` was read before
    // these calls, so it keeps the port that the agency's address had at first.
    agency.RedirectProgramHere();
    agency.PointAddressToProxy(server_.serverPort());
}

void ManualProxy::RedirectProgramHere() const {
    auto deployment = Deployment::Current();
    for (QString* address : {&deployment.addresses.MapKRTAPI, &deployment.addresses.UploadProxy}) {
        QUrl url(*address);
        url.setPort(server_.serverPort());
        *address = url.toString();
    }
    Deployment::SetCurrent(deployment);
    Singletons::DestroyAll();
}

size_t ManualProxy::CountWaitingRequests() {
    // Removal destroys the Request, so references to a cancelled one are invalid after this call.
    for (auto* list : {&waitingRequests, &arrivedRequests_})
        list->remove_if([](const Request& r) { return r.socket->state() != QTcpSocket::ConnectedState; });
    return waitingRequests.size() + arrivedRequests_.size();
}

void ManualProxy::CollectArrived() {
    arrivedRequests_.sort([](const Request& a, const Request& b) { return a.bytes < b.bytes; });
    waitingRequests.splice(waitingRequests.end(), arrivedRequests_);
}

QByteArray ManualProxy::ForwardToStandIn(const Request& request) {
    QTcpSocket socket;
    socket.connectToHost(QHostAddress::LocalHost, standInPort_);
    socket.write(request.bytes);
    while (!IsMessageComplete(socket) && socket.waitForReadyRead()) {
    }
    return socket.readAll();
}

void ManualProxy::Answer(const Request& request, const QByteArray& answer) {
    // Send the beginning of an answer first. If the connection ended without any data, the HTTP client would
    // immediately repeat the request.
    request.socket->write(answer.isEmpty() ? "HTTP/1.1 200 Fine\r\nContent-Length: 9\r\n\r\n{" : answer);
    request.socket->flush();
    // The header announced 9 bytes but only one was written, so the client sees a body that was
    // cut off. disconnectFromHost still sends what is waiting in the socket before it closes.
    if (answer.isEmpty())
        request.socket->disconnectFromHost();
}

} // namespace Velmora
