#include "runtime/VL.h"

#include "backend/API.h"
#include "backend/Secrets.h"
#include "backend/UiData.h"
#include "base/Json.h"
#include "runtime/AppEvent.h"
#include "runtime/Crypto.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/IPlatform.h"
#include "runtime/Singleton.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/GuidTools.h"

#include <boost/core/demangle.hpp>

#include <mutex>

namespace Velmora {

namespace {

/// Events with a lower number are failures, and all others are information.
constexpr int FirstInformationEvent = 4000;
/// If the program has sent more events than this since its start, it prints further failures in the terminal instead of
/// sending them. They probably repeat earlier ones.
constexpr int FailureReportLimit = 50;
constexpr qint64 RetryDelayMs = 15'000;

HttpClient MakeClient(const QString& address) {
    return HttpClient({.baseAddress = address,
                       .headers = API::JsonHeaders(),
                       .cookies = std::make_shared<CookieJar>(),
                       .maxRedirects = 25,
                       .pinnedKeys = Deployment::Current().pins});
}

QString RedactAndEncrypt(const QString& passphrase, const QString& content) {
    return Crypto::EncryptAesToString(passphrase, RedactSecrets(content));
}

/// Prints a failure that the backend doesn't receive, so that developers can see it in the terminal.
Task<> PrintUnsentEvent(int type, QString content) {
    constexpr qsizetype MaxPrintedLength = 1000;
    if (type >= FirstInformationEvent)
        co_return;
    // Do this on the pool, since the text may contain a whole web page. Remove the secrets before shortening the text:
    // RedactSecrets recognises some of them only by the text that follows.
    const QString text = co_await OnPool([content] { return RedactSecrets(content).left(MaxPrintedLength); });
    qWarning("Not sent: event %d: %s", type, qPrintable(text));
}

/// Sends an event to our backend. Doesn't throw or report a failure, since such a report would need the backend, too.
Task<> PostEvent(HttpClient client, UiData event, QString content) {
    bool isSent = false;
    try {
        // Encrypt the text on the pool, since it may contain a whole web page.
        event.e240054 = co_await OnPool([content, passphrase = Deployment::Current().passphrases.Event] {
            return RedactAndEncrypt(passphrase, content);
        });
        const auto answer = co_await client.Send({.method = "POST",
                                                  .address = QStringLiteral("events"),
                                                  .body = HttpBody::Json(Json::Write(event, Json::Nulls::Keep))});
        isSent = answer.IsSuccess();
    } catch (const std::exception&) {
        isSent = false;
    }
    if (!isSent)
        co_await PrintUnsentEvent(event.type, content);
}

QString GetTypeName(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& e) {
        return QString::fromStdString(boost::core::demangle(typeid(e).name())).section(u':', -1);
    } catch (...) {
        return QStringLiteral("Unknown");
    }
}

} // namespace

Event<AppEvent, std::exception_ptr, QString> VL::Reported;
Event<> VL::LatestSoftVersionChanged;

struct VL::Client {
    HttpClient primary = MakeClient(Deployment::Current().addresses.Backend);
    HttpClient fallback = MakeClient(Deployment::Current().addresses.BackendFallback);
    int sentEventCount = 0;
};

void VL::ReportAppEvent(AppEvent type, std::exception_ptr failure, QString content) {
    if (!IsMainThread()) {
        PostToMainThread([=] { ReportAppEvent(type, failure, content); });
        return;
    }
    Reported(type, failure, content);
    // Send the event later. It may come from the constructor of one of the collections in Dbs, and SendAppEvent needs
    // these collections.
    PostToMainThread([=] {
        try {
            SendAppEvent(type, failure, content);
        } catch (const std::exception& e) {
            qWarning("Event %d is not sent: %s", int(type), e.what());
        }
    });
}

void VL::ReportFailureToBackend(const std::exception_ptr& failure) {
    ReportAppEvent(AppEvent::MainThreadActionFailed, failure);
}

bool VL::IsFirstReportToBackend(AppEvent type, const QString& text) {
    static std::mutex mutex;
    static QSet<std::pair<int, QString>> reported;
    const std::scoped_lock lock(mutex);
    const auto previousCount = reported.size();
    reported.insert({int(type), text});
    return reported.size() > previousCount;
}

void VL::SendAppEvent(AppEvent type, const std::exception_ptr& failure, QString content) {
    auto& client = Singleton<Client>::Instance();
    const bool isInformation = int(type) >= FirstInformationEvent;
    if (isInformation && Dbs::Options().Is(Switch::Skip4000PlusLogEvents))
        return;
    if (failure)
        content += (content.isEmpty() ? QString() : QStringLiteral("\n")) + ExceptionToLog(failure);
    if (!isInformation && client.sentEventCount > FailureReportLimit)
        return Forget(PrintUnsentEvent(int(type), content));

    const auto& environment = Env::Current();
    const auto& account = Dbs::Admin().Data();
    UiData event;
    event.id = GuidTools::ToBase64(QUuid::createUuid());
    event.type = int(type);
    event.gSeq = Dbs::Options().Data().GlobalSequence;
    event.uSeq = account.LoadCount;
    event.eSeq = client.sentEventCount++;
    if (environment.Initialized)
        event.username = account.LoginData.UserName;
    if (!environment.SoftVersion.isNull())
        event.softVersion = environment.SoftVersion.toString();
    if (!environment.OsVersion.isEmpty())
        event.osVersion = environment.OsVersion;
    event.domain = account.Domain;
    Forget(PostEvent(client.primary, std::move(event), std::move(content)));
}

QString VL::ExceptionToLog(std::exception_ptr failure) {
    QStringList lines;
    for (; failure; failure = GetInnerException(failure))
        lines += GetTypeName(failure) + ": " + GetMessage(failure);
    return lines.join(u'\n');
}

Task<HttpResponse> VL::ClientRequestWithFallbackAsync(HttpRequest request) {
    const auto client = Singleton<Client>::Instance();
    auto answer = co_await client.primary.Send(request);
    if (answer.IsSuccess())
        co_return answer;
    answer = co_await client.fallback.Send(request);
    if (answer.IsSuccess())
        co_return answer;
    co_await Delay(RetryDelayMs);
    co_return co_await client.primary.Send(request);
}

void VL::NotifyLatestSoftVersionChanged() {
    Env::Platform().InvokeOnMainThread([] { LatestSoftVersionChanged(); });
}

} // namespace Velmora
