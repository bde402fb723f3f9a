#include "StandIn/AgencyServer.h"

#include "StandIn/AgencyListener.h"
#include "runtime/Deployment.h"
#include "runtime/Singleton.h"

#include <QFile>

namespace Velmora {

AgencyServer::AgencyServer(quint16 port, QString folder)
    : folder_(std::move(folder)), services_(MakeServices(*this)), listener_(new AgencyListener(*this)) {
    listener_->moveToThread(&thread_);
    QObject::connect(&thread_, &QThread::finished, listener_, &QObject::deleteLater);
    thread_.start();
    QString failure;
    const auto listen = [&] { port_ = listener_->Listen(port, failure); };
    QMetaObject::invokeMethod(listener_, listen, Qt::BlockingQueuedConnection);
    if (!port_) {
        thread_.quit();
        thread_.wait();
        throw Exception(QStringLiteral("The stand-in can't listen at port %1: %2").arg(port).arg(failure));
    }
}

AgencyServer::~AgencyServer() {
    thread_.quit();
    thread_.wait();
}

QString AgencyServer::Address(const QString& path) const {
    return QStringLiteral("http://127.0.0.1:%1/%2").arg(port_).arg(path);
}

void AgencyServer::Deploy() const {
    QFile file(QStringLiteral(VELMORA_SOURCE "/MacApp/resources/deployment.json"));
    if (!file.open(QIODevice::ReadOnly))
        throw Exception(file.errorString());
    const auto text = file.readAll();
    const auto usual = QUrl(Deployment::Read(text).addresses.Backend).resolved(QUrl(QStringLiteral("/"))).toEncoded();
    Deployment::Use(Deployment::Read(QByteArray(text).replace(usual, Address().toLatin1())));
    // Clients that exist already know the former addresses.
    Singletons::DropAll();
}

void AgencyServer::Answer(const QString& path, Handler handler, int times) {
    const std::scoped_lock lock(mutex_);
    rules_.push_back({path, std::move(handler), times});
}

void AgencyServer::Answer(const QString& path, AgencyAnswer answer, int times) {
    Answer(path, [answer = std::move(answer)](const AgencyRequest&) { return answer; }, times);
}

void AgencyServer::Behave() {
    const std::scoped_lock lock(mutex_);
    rules_.clear();
}

void AgencyServer::Release() {
    QMetaObject::invokeMethod(listener_, [listener = listener_] { listener->Release(); });
}

std::vector<AgencyRequest> AgencyServer::Requests(const QString& path) const {
    const std::scoped_lock lock(mutex_);
    std::vector<AgencyRequest> found;
    std::ranges::copy_if(requests_, std::back_inserter(found),
                         [&](const AgencyRequest& request) { return request.path.startsWith(path); });
    return found;
}

int AgencyServer::CountOf(const QString& path) const {
    return int(Requests(path).size());
}

AgencyAnswer AgencyServer::AnswerTo(const AgencyRequest& request) {
    std::unique_lock lock(mutex_);
    if (folder_.isEmpty())
        requests_.push_back(request);
    if (const auto handler = TakeRule(request.path)) {
        lock.unlock();
        return handler(request);
    }
    const auto service = services_.find(request.path.section('/', 0, 0));
    if (service == services_.end())
        return AgencyAnswer::Json(R"({"error":"not_found"})", 404);
    return service->second->Answer(request);
}

AgencyServer::Handler AgencyServer::TakeRule(const QString& path) {
    for (auto rule = rules_.rbegin(); rule != rules_.rend(); ++rule)
        if (rule->times != 0 && path.startsWith(rule->path)) {
            if (rule->times > 0)
                --rule->times;
            return rule->handler;
        }
    return {};
}

} // namespace Velmora
