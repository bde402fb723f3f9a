#include "portal/KRT.h"

#include "base/Clock.h"
#include "portal/KRTAuth.h"
#include "portal/PortalProtocol.h"
#include "portal/UploadMessages.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

template <typename Refusal>
QString TryReadErrorStr(const QByteArray& body) {
    try {
        return Json::Read<Refusal>(body).ErrorStr();
    } catch (const JsonException&) {
        return {};
    }
}

/// Returns the message for a failed request. This is the portal's own error text if the answer contains one, and
/// callers recognise some errors by it (see PortalProtocol::Marker).
QString GetRefusalText(const HttpResponse* answer) {
    if (!answer)
        return Env::rsc(Phrase::PortalUnreachable);
    // In most answers, `errors` is an object with a list for each field. In some, it is a plain list.
    for (const auto readErrorText : {TryReadErrorStr<KRT_Response>, TryReadErrorStr<KRT_ContributionAuth>})
        if (const QString text = readErrorText(answer->body); !text.isEmpty())
            return text;
    return Env::rsc(Phrase::ServerError);
}

/// True if the answer contains errors. The portal refuses some requests with a successful HTTP status.
bool IsRefusal(const QByteArray& body) {
    try {
        return Json::Read<KRT_Response>(body).IsRefusal();
    } catch (const JsonException&) {
        return !TryReadErrorStr<KRT_ContributionAuth>(body).isEmpty();
    }
}

struct PortalConnection {
    ServiceClient client{{.baseAddress = Dbs::Options().GetServiceAddress(Service::KRTAPI),
                          .headers = API::JsonHeaders(),
                          .maxRedirects = 25,
                          .maxAnswerBytes = 2'000'000},
                         {.failureEvent = AppEvent::PortalCallFailed,
                          .retryDelaySeconds = {5, 30},
                          .failureText = GetRefusalText,
                          .reportsCancellation = false,
                          .reportsHeaders = true,
                          .parsesBeforeStatusCheck = true}};
    QByteArray apiKey;
    /// How far the portal's clock is ahead of this computer's monotonic clock. Empty before the first answer.
    std::optional<qint64> clockOffsetTicks;
};

qint64 GetMonotonicTicks() {
    return Clock::Current().MonotonicMs() * DateTime::TicksPerMillisecond;
}

void UpdateClockOffset(const HttpResponse& answer) {
    const QString date = QString::fromLatin1(answer.headers.Get("Date")).replace("GMT", "+0000");
    const QDateTime now = QDateTime::fromString(date, Qt::RFC2822Date);
    if (!now.isValid())
        return;
    // The offset is the portal's time minus this computer's monotonic clock. A slow answer makes it too small, so keep
    // the largest offset. This also works after the computer has slept: the monotonic clock stops meanwhile, so the
    // next offset is larger.
    auto& offset = Singleton<PortalConnection>::Instance().clockOffsetTicks;
    offset = std::max(offset, std::optional(DateTime::FromQDateTime(now).Ticks() - GetMonotonicTicks()));
}

Task<HttpRequest> AddHeaders(HttpRequest request) {
    const bool hasOwnSignIn = !request.headers.Get(PortalProtocol::Header::Authorization).isEmpty();
    // Get the token first: renewing it may also change the API key that is added below.
    if (!hasOwnSignIn)
        request = co_await KRTAuth::AuthorizeRequestAsync(std::move(request));
    if (const QByteArray& key = Singleton<PortalConnection>::Instance().apiKey; !hasOwnSignIn && !key.isEmpty())
        request.headers.Set(PortalProtocol::Header::ApiKey, key);
    if (request.headers.Get(PortalProtocol::Header::Language).isEmpty())
        request.headers.Set(PortalProtocol::Header::Language, Dbs::Options().KeywordLanguage().Locale.toLatin1());
    co_return request;
}

Task<HttpResponse> CheckAnswer(HttpResponse answer) {
    UpdateClockOffset(answer);
    if (answer.status == 401)
        KRTAuth::InvalidateAuthToken();
    // A proxy may answer "not found", too, but not in JSON. So parse such an answer, which throws if it isn't JSON.
    // Otherwise, the program would believe that the portal has deleted the record.
    if ((answer.status == 404 || answer.status == 410) && !answer.body.isEmpty())
        API::Deserialize<JsonValue>(answer.body);
    co_return answer;
}

} // namespace

void KRT::SetApiKeyHeader(const QString& key) {
    Singleton<PortalConnection>::Instance().apiKey = key.toUtf8();
}

DateTime KRT::EstimateNowByPortalClock() {
    const auto offset = Singleton<PortalConnection>::Instance().clockOffsetTicks;
    return offset ? DateTime::FromTicks(GetMonotonicTicks() + *offset, DateTime::Kind::Utc) : DateTime::UtcNow();
}

void KRT::ThrowIfHtml(const HttpResponse& answer) {
    // Parsing a web page throws an exception, because it isn't JSON. Don't parse an answer without a `<`: it may be a
    // plain text such as `OK`, which isn't JSON either but means success.
    if (answer.body.contains('<'))
        API::Deserialize<JsonValue>(answer.body);
}

void KRT::ThrowIfHtmlOrRefusal(const HttpResponse& answer) {
    ThrowIfHtml(answer);
    if (IsRefusal(answer.body))
        throw HttpException(QStringLiteral("The portal has refused"), answer.status);
}

const ServiceClient& KRT::GetPortalHttpClient() {
    return Singleton<PortalConnection>::Instance().client;
}

ServiceCall KRT::AddSignInToPortalRequest(HttpRequest request, std::stop_token stop,
                                          std::optional<AppEvent> answerEvent) {
    return {.request = std::move(request),
            .stop = std::move(stop),
            .authorize = AddHeaders,
            .onAnswer = CheckAnswer,
            .answerEvent = answerEvent};
}

} // namespace Velmora
