/*
 * Speaks HTTP/1.1 over plain and TLS sockets. For each socket, ReadRequests collects the bytes in
 * a ConnectionState, cuts complete requests out of them and passes them to
 * SimulatedAgency::HandleRequest. SendAnswer then writes the answer at once, after a simulated
 * network delay, or when SendHeldAnswers is called. Everything runs on one thread without locks,
 * so a handler that blocks holds up all connections.
 */
#include "StandIn/SimulatedAgencyListener.h"

#include "StandIn/SelfSignedCertificate.h"
#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"

#include <QSslKey>
#include <QSslServer>
#include <QTimer>

namespace Velmora {

quint16 SimulatedAgencyListener::Listen(quint16 port, QString& failure) {
    return StartServer(new QTcpServer(this), port, failure);
}

quint16 SimulatedAgencyListener::ListenSecurely(const std::shared_ptr<SelfSignedCertificate>& certificate,
                                                QString& failure) {
    certificates_.push_back(certificate);
    QSslConfiguration configuration;
    configuration.setLocalCertificate(QSslCertificate(certificate->Pem()));
    configuration.setPrivateKey(QSslKey(certificate->KeyPem(), QSsl::Ec));
    configuration.setPeerVerifyMode(QSslSocket::VerifyNone);
    auto* tls = new QSslServer(this);
    // QSslServer applies the configuration to connections as they arrive, so it must be set before
    // listening.
    tls->setSslConfiguration(configuration);
    return StartServer(tls, 0, failure);
}

quint16 SimulatedAgencyListener::StartServer(QTcpServer* tcp, quint16 port, QString& failure) {
    tcp->setListenBacklogSize(200);
    // With TLS, this signal comes after the handshake, when nextPendingConnection has a socket to
    // return. The newConnection signal can come earlier.
    connect(tcp, &QTcpServer::pendingConnectionAvailable, this, [this, tcp] {
        while (QTcpSocket* socket = tcp->nextPendingConnection()) {
            // SendAnswer writes the header and the body separately. Without this option, the
            // second write could wait until the first is acknowledged.
            socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            connect(socket, &QTcpSocket::readyRead, this,
                    [this, socket, connection = std::make_shared<ConnectionState>()] {
                        ReadRequests(socket, *connection);
                    });
        }
    });
    if (!tcp->listen(QHostAddress::LocalHost, port))
        failure = tcp->errorString();
    return tcp->serverPort();
}

void SimulatedAgencyListener::Throttle(double bytesPerSecond, int latencyMilliseconds) {
    bytesPerSecond_ = bytesPerSecond;
    latency_ = std::chrono::milliseconds(latencyMilliseconds);
}

// At 100,000 bytes per second with 50 ms latency, 200,000 bytes take 2 s. If 0.3 s have passed
// since the header arrived, the delay is 1.75 s. The transfer of a second such message that
// started at the same moment ends after 4 s. The result is negative if the answer is already late;
// ReadRequests then sends it at once.
std::chrono::milliseconds SimulatedAgencyListener::GetSimulatedNetworkDelay(Time::time_point startedAt,
                                                                            qsizetype bytes) {
    using namespace std::chrono;
    if (bytesPerSecond_ <= 0)
        return latency_;
    const auto transferTime = duration_cast<Time::duration>(duration<double>(double(bytes) / bytesPerSecond_));
    auto finishedAt = startedAt + transferTime;
    // Large messages are sent one after the other. A small message doesn't wait for them, because its packets are sent
    // between theirs.
    bandwidthFreeAt_ = std::max(bandwidthFreeAt_, startedAt) + transferTime;
    if (bytes > 64 * 1024)
        finishedAt = bandwidthFreeAt_;
    return duration_cast<milliseconds>(finishedAt + latency_ - Time::now());
}

void SimulatedAgencyListener::ReadRequests(QTcpSocket* socket, ConnectionState& connection) {
    connection.bytes += socket->readAll();
    while (connection.request || ReadRequestHeader(connection)) {
        if (connection.request->headers.Get("Expect") == "100-continue") {
            // The loop comes here again for each new piece of the body. Removing the header makes
            // sure that "100 Continue" is sent only once.
            connection.request->headers.Remove("Expect");
            socket->write("HTTP/1.1 100 Continue\r\n\r\n");
        }
        if (connection.bytes.size() < connection.bodySize)
            return;
        auto request = *std::exchange(connection.request, {});
        // With the bytes "BODYnext" and bodySize 4, "next" stays for the following request, and
        // the next line cuts the body to "BODY".
        request.body = std::exchange(connection.bytes, connection.bytes.sliced(connection.bodySize));
        request.body.truncate(connection.bodySize);

        auto answer = server_.HandleRequest(request);
        // With a limit of 2, requestCount is 0 and 1 for the two answered requests. The third has
        // already been handled above, but gets no answer.
        if (const int maxAnswers = server_.maxAnswersPerConnection;
            maxAnswers > 0 && connection.requestCount++ >= maxAnswers)
            return socket->disconnectFromHost();
        const auto delay =
            GetSimulatedNetworkDelay(connection.requestStartedAt, request.body.size() + answer.body.size());
        // The socket is also the context of the timer below: if it is deleted during the delay,
        // the lambda doesn't run.
        if (answer.delivery == AgencyAnswer::Delivery::HeldBack)
            heldAnswers_.push_back({socket, request.method, std::move(answer)});
        else if (delay.count() > 0)
            QTimer::singleShot(delay, Qt::PreciseTimer, socket,
                               [socket, method = request.method, answer] { SendAnswer(socket, method, answer); });
        else
            SendAnswer(socket, request.method, answer);
    }
}

bool SimulatedAgencyListener::ReadRequestHeader(ConnectionState& connection) {
    const auto headerEnd = connection.bytes.indexOf("\r\n\r\n");
    if (headerEnd < 0)
        return false;
    // Splitting at '\n' leaves a '\r' at the ends of lines. For header values, trimmed() removes
    // it below.
    auto lines = connection.bytes.first(headerEnd).split('\n');
    connection.bytes.remove(0, headerEnd + 4);
    // "GET /backend/versions?x=1 HTTP/1.1" gives the method "GET", the path "backend/versions" and
    // the raw query "x=1".
    const auto requestLine = lines.takeFirst().split(' ');
    const auto address = QUrl::fromEncoded(requestLine.value(1));
    AgencyRequest request{requestLine.value(0), address.path().mid(1), QUrlQuery(address)};
    if (const auto queryMark = requestLine.value(1).indexOf('?'); queryMark >= 0)
        request.rawQuery = requestLine[1].sliced(queryMark + 1);
    for (const auto& line : lines)
        if (const auto colon = line.indexOf(':'); colon > 0)
            request.headers.Add(line.first(colon), line.sliced(colon + 1).trimmed());
    connection.bodySize = request.headers.Get("Content-Length").toLongLong();
    connection.requestStartedAt = Time::now();
    connection.request = std::move(request);
    return true;
}

void SimulatedAgencyListener::SendHeldAnswers() {
    // The list is emptied first, so no answer is sent twice. The QPointer is null if the socket
    // has been deleted meanwhile.
    for (const auto& [socket, method, answer] : std::exchange(heldAnswers_, {}))
        if (socket)
            SendAnswer(socket, method, answer);
}

void SimulatedAgencyListener::SendAnswer(QTcpSocket* socket, const QByteArray& method, const AgencyAnswer& answer) {
    auto head = "HTTP/1.1 " + QByteArray::number(answer.status) + (answer.status < 400 ? " Fine" : " Trouble");
    for (const auto& [name, value] : answer.headers)
        head += "\r\n" + name + ": " + value;
    const QString now = QLocale::c().toString(GetCurrentUtcTime(), u"ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    head += "\r\nDate: " + now.toLatin1();
    socket->write(head + "\r\nContent-Length: " + QByteArray::number(answer.body.size()) + "\r\n\r\n");
    // For a body of 10 bytes, Content-Length promises 10, but only 5 are sent before the
    // connection closes. The client can thus notice the loss.
    if (answer.delivery == AgencyAnswer::Delivery::CutOff) {
        socket->write(answer.body.first(answer.body.size() / 2));
        socket->disconnectFromHost();
    } else if (method != "HEAD") {
        socket->write(answer.body);
    }
}

} // namespace Velmora
