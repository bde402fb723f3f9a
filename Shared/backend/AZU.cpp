#include "backend/AZU.h"

#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// How long to wait before the second, third and fourth attempt.
constexpr qint64 RetryDelaysMs[] = {2'000, 5'000, 15'000};

} // namespace

AZU::AZU()
    : client_({.baseAddress = Dbs::Options().BlobDomain(),
               .headers = API::JsonAndHtmlHeaders(),
               .cookies = std::make_shared<CookieJar>(),
               .maxRedirects = 5,
               .timeout = 30'000}) {}

Task<HttpResponse> AZU::ClientSendWithRetryAsync(HttpRequest request, std::stop_token stop) {
    const auto client = client_;
    for (const auto delayMs : RetryDelaysMs) {
        auto answer = co_await client.Send(request, stop);
        if (!API::WorthRetrying(answer.status))
            co_return answer;
        co_await Delay(delayMs, stop);
    }
    co_return co_await client.Send(request, stop);
}

void AZU::ReportAndRethrow(const QString& name, const HttpResponse& answer, const std::exception_ptr& failure) {
    QStringList headers;
    for (const auto& [key, value] : answer.headers)
        headers += QString::fromLatin1(key + ": " + value);
    VL::ReportAppEvent(AppEvent::BlobCallFailed, failure,
                       QStringLiteral("Blob: %1\nStatus: %2\n%3\nBody: %4")
                           .arg(name, API::GetHttpErrorString(answer.status ? &answer : nullptr), headers.join('\n'),
                                QString::fromUtf8(answer.body)));
    API::RethrowAsAPIException(failure);
}

} // namespace Velmora
