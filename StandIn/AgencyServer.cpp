/*
 * Answers HTTP requests on this machine in place of the outside services. AnswerTo decides each
 * answer on the listener's thread: a pending trouble comes first, then the latest rule that fits
 * the path, then the service that the path's first part selects. Tests set rules and troubles from
 * their own thread, so mutex_ guards what both sides share, while calls that concern the listener
 * itself are passed to its thread.
 */
#include "StandIn/AgencyServer.h"

#include "StandIn/AgencyListener.h"
#include "StandIn/MadeCertificate.h"
#include "StandIn/Wire.h"
#include "runtime/Deployment.h"
#include "runtime/Singleton.h"

#include <QFile>

namespace Velmora {

constexpr qsizetype LargestNotedBody = 1'000'000;

AgencyServer::AgencyServer(quint16 port, QString folder)
    : folder_(std::move(folder)), services_(MakeServices(*this)), listener_(new AgencyListener(*this)) {
    listener_->moveToThread(&thread_);
    QObject::connect(&thread_, &QThread::finished, listener_, &QObject::deleteLater);
    thread_.start();
    QString failure;
    const auto listen = [&] { port_ = listener_->Listen(port, failure); };
    // Blocks until the listener has tried the port, because the lambda writes port_ and failure by
    // reference. Port 0 afterwards means that it failed.
    QMetaObject::invokeMethod(listener_, listen, Qt::BlockingQueuedConnection);
    if (!port_) {
        // No destructor runs for an object whose constructor throws, and a QThread must not be
        // destroyed while it runs, so the thread is stopped here.
        thread_.quit();
        thread_.wait();
        throw Exception(QStringLiteral("The stand-in can't listen at port %1: %2").arg(port).arg(failure));
    }
}

AgencyServer::~AgencyServer() {
    thread_.quit();
    // The listener's thread must have ended before the services and the mutex that it uses are
    // destroyed.
    thread_.wait();
}

QString AgencyServer::Address(const QString& path) const {
    return QStringLiteral("http://127.0.0.1:%1/%2").arg(port_).arg(path);
}

void AgencyServer::DeployAt(const QString& address) {
    QFile file(QStringLiteral(VELMORA_SOURCE "/MacApp/resources/deployment.json"));
    if (!file.open(QIODevice::ReadOnly))
        throw Exception(file.errorString());
    const auto text = file.readAll();
    // Resolving "/" leaves only the root of the backend's address, with its final slash. Each
    // place in the text that starts with this root is led to the given address, which therefore
    // has to end in a slash too, as Address() does.
    const auto usual = QUrl(Deployment::Read(text).addresses.Backend).resolved(QUrl(QStringLiteral("/"))).toEncoded();
    Deployment::Use(Deployment::Read(QByteArray(text).replace(usual, address.toLatin1())));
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

// Services keep their state, and the noted requests and the text for Disturbed stay as well.
void AgencyServer::Behave() {
    const std::scoped_lock lock(mutex_);
    rules_.clear();
    disturbance_.times = 0;
}

void AgencyServer::Disturb(int nth, Trouble trouble, const QString& path, int times) {
    const std::scoped_lock lock(mutex_);
    disturbance_ = {nth - 1, times, trouble, path};
}

QString AgencyServer::Disturbed() const {
    const std::scoped_lock lock(mutex_);
    return disturbance_.struck;
}

void AgencyServer::Throttle(double bytesPerSecond, int latencyMilliseconds) {
    const auto throttle = [&] { listener_->Throttle(bytesPerSecond, latencyMilliseconds); };
    // Blocking is needed as the lambda refers to locals. Called on the listener's own thread, such
    // as from a rule's handler, this would deadlock.
    QMetaObject::invokeMethod(listener_, throttle, Qt::BlockingQueuedConnection);
}

AgencyServer::SecurePort AgencyServer::ListenSecurely() {
    const auto certificate = std::make_shared<MadeCertificate>();
    quint16 port = 0;
    QString failure;
    const auto listen = [&] { port = listener_->ListenSecurely(certificate, failure); };
    QMetaObject::invokeMethod(listener_, listen, Qt::BlockingQueuedConnection);
    if (!port)
        throw Exception("The stand-in can't listen over TLS: " + failure);
    return {QStringLiteral("https://127.0.0.1:%1/").arg(port), certificate->Pin(), certificate->Path()};
}

void AgencyServer::Release() {
    // From another thread this only queues the call and returns at once, so the lambda holds a
    // copy of the pointer.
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
    const auto trouble = TakeTrouble(request);
    if (!trouble)
        return AnswerWell(request);
    AgencyAnswer answer;
    // Relies on the order of the enumerators: up to SignInPage the service never sees the request,
    // so it is noted here. Otherwise AnswerWell notes it.
    if (*trouble <= Trouble::SignInPage)
        Note(request);
    else
        answer = AnswerWell(request);
    switch (*trouble) {
    case Trouble::Refuse:
        return AgencyAnswer::Refuse();
    case Trouble::SignInPage:
        return AgencyAnswer::Html("<!doctype html><title>Sign in</title><form><input type=password></form>");
    case Trouble::Stall:
        answer.delivery = AgencyAnswer::Delivery::Held;
        return answer;
    case Trouble::CutOff:
        answer.delivery = AgencyAnswer::Delivery::CutOff;
        // An answer without a body would be whole all the same.
        return answer.body.isEmpty() ? AgencyAnswer::CutOff() : answer;
    case Trouble::Nonsense:
        return AgencyAnswer::Nonsense();
    case Trouble::EmptyObject:
        return AgencyAnswer::Json("{}");
    default:
        return AgencyAnswer::Fail();
    }
}

void AgencyServer::Note(const AgencyRequest& request) {
    const std::scoped_lock lock(mutex_);
    if (folder_.isEmpty())
        requests_.push_back(request);
}

AgencyAnswer AgencyServer::AnswerWell(const AgencyRequest& request) {
    std::unique_lock lock(mutex_);
    Note(request);
    if (const auto handler = TakeRule(request.path)) {
        // The handler is a copy and runs without the lock, so a test can use the server meanwhile.
        // Services, in contrast, answer under the lock.
        lock.unlock();
        return handler(request);
    }
    const auto service = services_.find(request.path.section('/', 0, 0));
    if (service == services_.end())
        return AgencyAnswer::Json(R"({"error":"not_found"})", 404);
    // requests_ is empty when there is a folder. Otherwise its last entry is this request, since
    // the lock is still held. Only the noted copy loses its body; the service gets it whole.
    if (!requests_.empty() && request.method == "PUT" && request.body.size() > LargestNotedBody)
        requests_.back().body.clear();
    try {
        return service->second->Answer(request);
    } catch (const Refusal& refusal) {
        return refusal.AsAnswer();
    } catch (const std::exception& e) {
        return Refusal(500, QString::fromUtf8(e.what())).AsAnswer();
    }
}

std::optional<Trouble> AgencyServer::TakeTrouble(const AgencyRequest& request) {
    const std::scoped_lock lock(mutex_);
    const bool isReport = request.path.startsWith("backend") && request.path.endsWith("/events");
    // The count goes down last, so only requests that fit use it up. With nth 3 and times 2,
    // spared starts at 2: two requests pass, the third and fourth are struck, and then times is 0.
    if (disturbance_.times == 0 || isReport || !request.path.startsWith(disturbance_.path) || disturbance_.spared-- > 0)
        return {};
    --disturbance_.times;
    if (disturbance_.struck.isEmpty())
        disturbance_.struck = QString::fromLatin1(request.method) + ' ' + request.path;
    return disturbance_.trouble;
}

// The caller must hold mutex_. Searching from the back lets a newer rule hide an older one until
// it is used up.
AgencyServer::Handler AgencyServer::TakeRule(const QString& path) {
    for (auto rule = rules_.rbegin(); rule != rules_.rend(); ++rule)
        if (rule->times != 0 && path.startsWith(rule->path)) {
            // A negative count never runs out. A rule given 2 times ends at 0 and is skipped from
            // then on.
            if (rule->times > 0)
                --rule->times;
            return rule->handler;
        }
    return {};
}

} // namespace Velmora
