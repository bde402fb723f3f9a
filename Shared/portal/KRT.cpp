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

/// Whatever was asked for: callers tell some refusals by their words even where a success has no body.
QString GetRefusalText(const HttpResponse* answer) {
    if (!answer)
        return Env::rsc(Phrase::PortalUnreachable);
    // Some answers have a plain list of errors.
    for (const auto readErrorText : {TryReadErrorStr<KRT_Response>, TryReadErrorStr<KRT_ContributionAuth>})
        if (const QString text = readErrorText(answer->body); !text.isEmpty())
            return text;
    return Env::rsc(Phrase::ServerError);
}

/// Some refusals come with the status of a success.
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
    /// By how much the portal's clock is ahead of the one here that never jumps, at least.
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
    // Some are longer on their way than others, and the clock here stands still while the computer sleeps.
    auto& offset = Singleton<PortalConnection>::Instance().clockOffsetTicks;
    offset = std::max(offset, std::optional(DateTime::FromQDateTime(now).Ticks() - GetMonotonicTicks()));
}

Task<HttpRequest> AddHeaders(HttpRequest request) {
    const bool hasOwnSignIn = !request.headers.Get(PortalProtocol::Header::Authorization).isEmpty();
    // First, since a renewal brings the key too.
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
    // Anything on the way can say "not found", and what is to be taken away would count as gone.
    if ((answer.status == 404 || answer.status == 410) && !answer.body.isEmpty())
        API::Deserialize<JsonValue>(answer.body);
    co_return answer;
}

} // namespace

void KRT::SetApiKeyHeader(const QString& key) {
    Singleton<PortalConnection>::Instance().apiKey = key.toUtf8();
}

DateTime KRT::GetPortalTime() {
    const auto offset = Singleton<PortalConnection>::Instance().clockOffsetTicks;
    return offset ? DateTime::FromTicks(GetMonotonicTicks() + *offset, DateTime::Kind::Utc) : DateTime::UtcNow();
}

void KRT::ThrowIfHtml(const HttpResponse& answer) {
    // A few plain words are no page, whatever they say.
    if (answer.body.contains('<'))
        API::Deserialize<JsonValue>(answer.body);
}

void KRT::ThrowIfHtmlOrRefusal(const HttpResponse& answer) {
    ThrowIfHtml(answer);
    if (IsRefusal(answer.body))
        throw HttpException(QStringLiteral("The portal has refused"), answer.status);
}

const ServiceClient& KRT::Client() {
    return Singleton<PortalConnection>::Instance().client;
}

ServiceCall KRT::MakeCall(HttpRequest request, std::stop_token stop, std::optional<AppEvent> answerEvent) {
    return {.request = std::move(request),
            .stop = std::move(stop),
            .authorize = AddHeaders,
            .onAnswer = CheckAnswer,
            .answerEvent = answerEvent};
}

} // namespace Velmora
