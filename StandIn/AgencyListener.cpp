/*
 * Accepts plain and TLS connections on the local host, and speaks just enough HTTP/1.1 to pass
 * requests to the AgencyServer and send back its answers. Each connection collects its bytes in a
 * ConnectionState; ReadRequests cuts whole requests out of them and gets an answer for each.
 * Depending on the answer and the throttle, it is sent at once, after a delay, or when
 * SendHeldAnswers is called. All connections share the bandwidth and the list of held answers.
 */
#include "StandIn/AgencyListener.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/SelfSignedCertificate.h"
#include "StandIn/ServiceTools.h"

#include <QSslKey>
#include <QSslServer>
#include <QTimer>

namespace Velmora {

quint16 AgencyListener::Listen(quint16 port, QString& failure) {
    return StartServer(new QTcpServer(this), port, failure);
}

quint16 AgencyListener::ListenSecurely(const std::shared_ptr<SelfSignedCertificate>& certificate, QString& failure) {
    // Keeps the certificate object alive as long as this listener.
    certificates_.push_back(certificate);
    QSslConfiguration configuration;
    configuration.setLocalCertificate(QSslCertificate(certificate->Pem()));
    configuration.setPrivateKey(QSslKey(certificate->KeyPem(), QSsl::Ec));
    configuration.setPeerVerifyMode(QSslSocket::VerifyNone);
    auto* tls = new QSslServer(this);
    tls->setSslConfiguration(configuration);
    // With port 0, the system picks a free port, which the caller learns from the return value.
    return StartServer(tls, 0, failure);
}

quint16 AgencyListener::StartServer(QTcpServer* tcp, quint16 port, QString& failure) {
    tcp->setListenBacklogSize(200);
    connect(tcp, &QTcpServer::pendingConnectionAvailable, this, [this, tcp] {
        while (QTcpSocket* socket = tcp->nextPendingConnection()) {
            socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            // The lambda owns the state of this connection, which therefore disappears together
            // with the socket's connections.
            connect(
                socket, &QTcpSocket::readyRead, this,
                [this, socket, incoming = std::make_shared<ConnectionState>()] { ReadRequests(socket, *incoming); });
        }
    });
    if (!tcp->listen(QHostAddress::LocalHost, port))
        failure = tcp->errorString();
    // This is 0 if listen has failed.
    return tcp->serverPort();
}

void AgencyListener::Throttle(double bytesPerSecond, int latencyMilliseconds) {
    bytesPerSecond_ = bytesPerSecond;
    latency_ = std::chrono::milliseconds(latencyMilliseconds);
}

// At 1,000,000 bytes per second, an exchange of 500,000 bytes is done 0.5 s after it has begun. A
// second one that begins at the same moment has to wait for the first and is done after 1 s. The
// result is negative if that time has already passed; ReadRequests then sends at once.
std::chrono::milliseconds AgencyListener::GetDelay(Time::time_point begun, qsizetype bytes) {
    using namespace std::chrono;
    if (bytesPerSecond_ <= 0)
        return latency_;
    const auto needed = duration_cast<Time::duration>(duration<double>(double(bytes) / bytesPerSecond_));
    auto done = begun + needed;
    // A short message slips in between the packets of the long ones.
    bandwidthFreeAt_ = std::max(bandwidthFreeAt_, begun) + needed;
    if (bytes > 64 * 1024)
        done = bandwidthFreeAt_;
    return duration_cast<milliseconds>(done + latency_ - Time::now());
}

void AgencyListener::ReadRequests(QTcpSocket* socket, ConnectionState& incoming) {
    incoming.bytes += socket->readAll();
    // One call may bring a part of a request or several requests. A request whose header is
    // complete stays in incoming.request until its body has arrived, so the header is parsed only
    // once.
    while (incoming.request || ReadRequestHeader(incoming)) {
        if (incoming.request->headers.Get("Expect") == "100-continue") {
            // Without this, the next call would send "100 Continue" again if the body is still
            // incomplete.
            incoming.request->headers.Remove("Expect");
            socket->write("HTTP/1.1 100 Continue\r\n\r\n");
        }
        if (incoming.bytes.size() < incoming.bodySize)
            return;
        auto request = *std::exchange(incoming.request, {});
        // The rest is sliced off before exchange replaces the bytes. With a body size of 5,
        // "helloGET /" gives the body "hello" and leaves "GET /" for the next round.
        request.body = std::exchange(incoming.bytes, incoming.bytes.sliced(incoming.bodySize));
        request.body.truncate(incoming.bodySize);

        auto answer = server_.HandleRequest(request);
        // If the limit is 2, the server still handles the third request, but the connection closes
        // without an answer to it.
        if (const int most = server_.maxAnswersPerConnection; most > 0 && incoming.requestCount++ >= most)
            return socket->disconnectFromHost();
        const auto delay = GetDelay(incoming.requestStartedAt, request.body.size() + answer.body.size());
        if (answer.delivery == AgencyAnswer::Delivery::HeldBack)
            heldAnswers_.push_back({socket, request.method, std::move(answer)});
        else if (delay.count() > 0)
            QTimer::singleShot(delay, Qt::PreciseTimer, socket,
                               [socket, method = request.method, answer] { SendAnswer(socket, method, answer); });
        else
            SendAnswer(socket, request.method, answer);
    }
}

bool AgencyListener::ReadRequestHeader(ConnectionState& incoming) {
    // Until the blank line has arrived, the bytes stay untouched for the next attempt.
    const auto end = incoming.bytes.indexOf("\r\n\r\n");
    if (end < 0)
        return false;
    // Each line but the last keeps its '\r'. Trimming removes it from the header values, and in
    // the first line it sticks to the HTTP version, which isn't used.
    auto lines = incoming.bytes.first(end).split('\n');
    incoming.bytes.remove(0, end + 4);
    const auto first = lines.takeFirst().split(' ');
    const auto address = QUrl::fromEncoded(first.value(1));
    AgencyRequest request{first.value(0), address.path().mid(1), QUrlQuery(address)};
    if (const auto mark = first.value(1).indexOf('?'); mark >= 0)
        request.rawQuery = first[1].sliced(mark + 1);
    for (const auto& line : lines)
        if (const auto colon = line.indexOf(':'); colon > 0)
            request.headers.Add(line.first(colon), line.sliced(colon + 1).trimmed());
    // Text that is no number gives 0, which means an empty body.
    incoming.bodySize = request.headers.Get("Content-Length").toLongLong();
    incoming.requestStartedAt = Time::now();
    incoming.request = std::move(request);
    return true;
}

void AgencyListener::SendHeldAnswers() {
    // The list is emptied before anything is sent. A QPointer is null if its socket has been
    // deleted meanwhile, and that answer is dropped.
    for (const auto& [socket, method, answer] : std::exchange(heldAnswers_, {}))
        if (socket)
            SendAnswer(socket, method, answer);
}

void AgencyListener::SendAnswer(QTcpSocket* socket, const QByteArray& method, const AgencyAnswer& answer) {
    auto head = "HTTP/1.1 " + QByteArray::number(answer.status) + (answer.status < 400 ? " Fine" : " Trouble");
    for (const auto& [name, value] : answer.headers)
        head += "\r\n" + name + ": " + value;
    // The C locale gives English names of days and months, as HTTP requires, whatever the user's
    // language is.
    const QString now = QLocale::c().toString(AgencyNow(), u"ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    head += "\r\nDate: " + now.toLatin1();
    socket->write(head + "\r\nContent-Length: " + QByteArray::number(answer.body.size()) + "\r\n\r\n");
    // The header has announced the full length, so the client notices the loss: of 1000 bytes, it
    // gets 500. disconnectFromHost still sends what has been written before it closes.
    if (answer.delivery == AgencyAnswer::Delivery::CutOff) {
        socket->write(answer.body.first(answer.body.size() / 2));
        socket->disconnectFromHost();
    } else if (method != "HEAD") {
        socket->write(answer.body);
    }
}

} // namespace Velmora
