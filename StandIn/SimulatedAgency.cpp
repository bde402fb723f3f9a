/*
 * Chooses the answer to an HTTP request: an injected fault comes first, then the newest matching
 * canned answer, then the service whose key is the first segment of the path.
 * SimulatedAgencyListener lives on thread_ and calls HandleRequest there, while tests use the
 * public functions from their own thread. The recursive mutex_ guards the canned answers, the
 * fault, the recorded requests and the services. The listener's own state has no lock, so calls to
 * it are posted to thread_.
 */
#include "StandIn/SimulatedAgency.h"

#include "StandIn/SelfSignedCertificate.h"
#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgencyListener.h"
#include "runtime/Deployment.h"
#include "runtime/Singleton.h"

#include <QFile>

namespace Velmora {

constexpr qsizetype MaxRecordedBodySize = 1'000'000;

SimulatedAgency::SimulatedAgency(quint16 port, QString folder)
    : folder_(std::move(folder)), services_(MakeServices(*this)), listener_(new SimulatedAgencyListener(*this)) {
    listener_->moveToThread(&thread_);
    QObject::connect(&thread_, &QThread::finished, listener_, &QObject::deleteLater);
    thread_.start();
    QString failure;
    const auto listen = [&] { port_ = listener_->Listen(port, failure); };
    // Blocks until the lambda has run on thread_, so its references to locals stay valid and port_
    // is set before it is read below.
    QMetaObject::invokeMethod(listener_, listen, Qt::BlockingQueuedConnection);
    // The destructor doesn't run when a constructor throws, and destroying a running QThread
    // aborts the program, so the thread must end here.
    if (!port_) {
        thread_.quit();
        thread_.wait();
        throw Exception(QStringLiteral("The stand-in can't listen at port %1: %2").arg(port).arg(failure));
    }
}

SimulatedAgency::~SimulatedAgency() {
    // The listener refers to this object, so its thread must end before the members are destroyed.
    thread_.quit();
    thread_.wait();
}

QString SimulatedAgency::Address(const QString& path) const {
    return QStringLiteral("http://127.0.0.1:%1/%2").arg(port_).arg(path);
}

void SimulatedAgency::RedirectProgramTo(const QString& address) {
    QFile file(QStringLiteral(VELMORA_SOURCE "/MacApp/resources/deployment.json"));
    if (!file.open(QIODevice::ReadOnly))
        throw Exception(file.errorString());
    const auto text = file.readAll();
    // Reduces the backend's address to its origin, with a slash at the end. The replacement below
    // is purely textual, so `address` needs that slash too, as Address() provides it.
    const auto defaultOrigin =
        QUrl(Deployment::Read(text).addresses.Backend).resolved(QUrl(QStringLiteral("/"))).toEncoded();
    Deployment::SetCurrent(Deployment::Read(QByteArray(text).replace(defaultOrigin, address.toLatin1())));
    // The clients read the addresses only when they are created, so destroy the existing ones.
    Singletons::DestroyAll();
}

void SimulatedAgency::SetAnswer(const QString& pathPrefix, Handler handler, int times) {
    const std::scoped_lock lock(mutex_);
    cannedAnswers_.push_back({pathPrefix, std::move(handler), times});
}

void SimulatedAgency::SetAnswer(const QString& pathPrefix, AgencyAnswer answer, int times) {
    SetAnswer(pathPrefix, [answer = std::move(answer)](const AgencyRequest&) { return answer; }, times);
}

void SimulatedAgency::ClearAnswersAndFaults() {
    const std::scoped_lock lock(mutex_);
    cannedAnswers_.clear();
    injectedFault_.times = 0;
}

void SimulatedAgency::InjectFault(int nth, ServiceFault fault, const QString& pathPrefix, int times) {
    const std::scoped_lock lock(mutex_);
    // Replacing the whole struct also empties faultyRequest. With `nth` 3, requestsBefore is 2:
    // two matching requests pass and the third one fails.
    injectedFault_ = {nth - 1, times, fault, pathPrefix};
}

QString SimulatedAgency::GetRequestHitByInjectedFault() const {
    const std::scoped_lock lock(mutex_);
    return injectedFault_.faultyRequest;
}

void SimulatedAgency::Throttle(double bytesPerSecond, int latencyMilliseconds) {
    const auto throttle = [&] { listener_->Throttle(bytesPerSecond, latencyMilliseconds); };
    // Waits for the listener's thread. Calling this from a handler on that thread, or while
    // holding a LockedService that the thread is waiting for, would deadlock.
    QMetaObject::invokeMethod(listener_, throttle, Qt::BlockingQueuedConnection);
}

SimulatedAgency::SecurePort SimulatedAgency::ListenSecurely() {
    const auto certificate = std::make_shared<SelfSignedCertificate>();
    quint16 port = 0;
    QString failure;
    const auto listen = [&] { port = listener_->ListenSecurely(certificate, failure); };
    QMetaObject::invokeMethod(listener_, listen, Qt::BlockingQueuedConnection);
    if (!port)
        throw Exception("The stand-in can't listen over TLS: " + failure);
    return {QStringLiteral("https://127.0.0.1:%1/").arg(port), certificate->Pin(), certificate->Path()};
}

void SimulatedAgency::SendHeldAnswers() {
    QMetaObject::invokeMethod(listener_, [listener = listener_] { listener->SendHeldAnswers(); });
}

std::vector<AgencyRequest> SimulatedAgency::Requests(const QString& pathPrefix) const {
    const std::scoped_lock lock(mutex_);
    std::vector<AgencyRequest> matching;
    std::ranges::copy_if(requests_, std::back_inserter(matching),
                         [&](const AgencyRequest& request) { return request.path.startsWith(pathPrefix); });
    return matching;
}

int SimulatedAgency::CountRequests(const QString& pathPrefix) const {
    return int(Requests(pathPrefix).size());
}

AgencyAnswer SimulatedAgency::HandleRequest(const AgencyRequest& request) {
    const auto fault = TakeInjectedFaultIfDue(request);
    if (!fault)
        return HandleWithoutInjectedFault(request);
    AgencyAnswer answer;
    // Relies on the order of the enumerators: up to SignInPage, the request is only recorded and
    // no service sees it. With a later fault, the request is handled as usual, and then its answer
    // is altered or replaced.
    if (*fault <= ServiceFault::SignInPage)
        RecordRequest(request);
    else
        answer = HandleWithoutInjectedFault(request);
    switch (*fault) {
    case ServiceFault::Unauthorized:
        return AgencyAnswer::Unauthorized();
    case ServiceFault::SignInPage:
        return AgencyAnswer::Html("<!doctype html><title>Sign in</title><form><input type=password></form>");
    case ServiceFault::Stall:
        answer.delivery = AgencyAnswer::Delivery::HeldBack;
        return answer;
    case ServiceFault::CutOff:
        answer.delivery = AgencyAnswer::Delivery::CutOff;
        // CutOff sends only half of the body. If this answer has no body, use another one that can be cut in half.
        return answer.body.isEmpty() ? AgencyAnswer::CutOff() : answer;
    case ServiceFault::Nonsense:
        return AgencyAnswer::Nonsense();
    case ServiceFault::EmptyObject:
        return AgencyAnswer::Json("{}");
    default:
        return AgencyAnswer::Unavailable();
    }
}

void SimulatedAgency::RecordRequest(const AgencyRequest& request) {
    const std::scoped_lock lock(mutex_);
    if (folder_.isEmpty())
        requests_.push_back(request);
}

AgencyAnswer SimulatedAgency::HandleWithoutInjectedFault(const AgencyRequest& request) {
    std::unique_lock lock(mutex_);
    RecordRequest(request);
    if (const auto handler = ConsumeCannedAnswer(request.path)) {
        // The handler is a copy and runs without the lock, so it may wait while a test calls
        // SetAnswer or Requests.
        lock.unlock();
        return handler(request);
    }
    const auto service = services_.find(request.path.section('/', 0, 0));
    if (service == services_.end())
        return AgencyAnswer::Json(R"({"error":"not_found"})", 404);
    // RecordRequest ran under the same lock, so the last entry is this request. Only that copy
    // loses its body; the service still gets all of it.
    if (!requests_.empty() && request.method == "PUT" && request.body.size() > MaxRecordedBodySize)
        requests_.back().body.clear();
    // The HttpError of a service keeps its own status. Other standard exceptions become status 500
    // instead of escaping into Qt's event loop.
    try {
        return service->second->Answer(request);
    } catch (const HttpError& error) {
        return error.ToAnswer();
    } catch (const std::exception& e) {
        return HttpError(500, QString::fromUtf8(e.what())).ToAnswer();
    }
}

std::optional<ServiceFault> SimulatedAgency::TakeInjectedFaultIfDue(const AgencyRequest& request) {
    const std::scoped_lock lock(mutex_);
    const bool isEventReport = request.path.startsWith("backend") && request.path.endsWith("/events");
    // The countdown stands last, so only matching requests lower it. With `nth` 3 and `times` 2,
    // four requests see 2, 1, 0 and -1: the first two pass, the next two fail, and then `times` is
    // 0.
    if (injectedFault_.times == 0 || isEventReport || !request.path.startsWith(injectedFault_.pathPrefix)
        || injectedFault_.requestsBefore-- > 0)
        return {};
    --injectedFault_.times;
    if (injectedFault_.faultyRequest.isEmpty())
        injectedFault_.faultyRequest = QString::fromLatin1(request.method) + ' ' + request.path;
    return injectedFault_.fault;
}

// The caller must hold mutex_. A rule with `times` 2 serves two requests, then stays in the list
// at 0 and is skipped, so an older match takes over. A negative `times` isn't lowered and doesn't
// run out. Returns an empty handler if nothing matches.
SimulatedAgency::Handler SimulatedAgency::ConsumeCannedAnswer(const QString& path) {
    for (auto rule = cannedAnswers_.rbegin(); rule != cannedAnswers_.rend(); ++rule)
        if (rule->times != 0 && path.startsWith(rule->pathPrefix)) {
            if (rule->times > 0)
                --rule->times;
            return rule->handler;
        }
    return {};
}

} // namespace Velmora
