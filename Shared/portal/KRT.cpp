#include "portal/KRT.h"

#include "base/Clock.h"
#include "portal/KRTAuth.h"
#include "portal/PortalWire.h"
#include "portal/UploadMessages.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

template <typename Refusal>
QString ErrorStrAs(const QByteArray& body) {
    try {
        return Json::Read<Refusal>(body).ErrorStr();
    } catch (const JsonException&) {
        return {};
    }
}

/// Whatever was asked for: callers tell some refusals by their words even where a success has no body.
QString RefusalText(const HttpResponse* answer) {
    if (!answer)
        return Env::rsc(Phrase::PortalUnreachable);
    // Some answers have a plain list of errors.
    for (const auto read : {ErrorStrAs<KRT_Response>, ErrorStrAs<KRT_ContributionAuth>})
        if (const QString text = read(answer->body); !text.isEmpty())
            return text;
    return Env::rsc(Phrase::ServerError);
}

/// Some refusals come with the status of a success.
bool IsRefusal(const QByteArray& body) {
    try {
        return Json::Read<KRT_Response>(body).IsRefusal();
    } catch (const JsonException&) {
        return !ErrorStrAs<KRT_ContributionAuth>(body).isEmpty();
    }
}

struct Line {
    ServiceClient client{{.baseAddress = Dbs::Options().Map(Service::KRTAPI),
                          .headers = API::JsonHeaders(),
                          .redirects = 25,
                          .largestAnswer = 2'000'000},
                         {.failed = AppEvent::PortalCallFailed,
                          .waits = {5, 30},
                          .failureText = RefusalText,
                          .reportsCancellation = false,
                          .reportsHeaders = true,
                          .readsBeforeStatus = true}};
    QByteArray apiKey;
    /// By how much the portal's clock is ahead of the one here that never jumps, at least.
    std::optional<qint64> ticksAhead;
};

qint64 ElapsedTicks() {
    return Clock::Current().Elapsed() * DateTime::TicksPerMillisecond;
}

void NoteTime(const HttpResponse& answer) {
    const QString date = QString::fromLatin1(answer.headers.Get("Date")).replace("GMT", "+0000");
    const QDateTime now = QDateTime::fromString(date, Qt::RFC2822Date);
    if (!now.isValid())
        return;
    // Some are longer on their way than others, and the clock here stands still while the computer sleeps.
    auto& ahead = Singleton<Line>::Instance().ticksAhead;
    ahead = std::max(ahead, std::optional(DateTime::FromQDateTime(now).Ticks() - ElapsedTicks()));
}

Task<HttpRequest> CreateRequest(HttpRequest request) {
    const bool hasOwnSignIn = !request.headers.Get(PortalWire::Header::Authorization).isEmpty();
    // First, since a renewal brings the key too.
    if (!hasOwnSignIn)
        request = co_await KRTAuth::AuthorizeRequestAsync(std::move(request));
    if (const QByteArray& key = Singleton<Line>::Instance().apiKey; !hasOwnSignIn && !key.isEmpty())
        request.headers.Set(PortalWire::Header::ApiKey, key);
    if (request.headers.Get(PortalWire::Header::Language).isEmpty())
        request.headers.Set(PortalWire::Header::Language, Dbs::Options().KeywordLanguage().Locale.toLatin1());
    co_return request;
}

Task<HttpResponse> HeedAnswer(HttpResponse answer) {
    NoteTime(answer);
    if (answer.status == 401)
        KRTAuth::InvalidateAuthToken();
    // Anything on the way can say "not found", and what is to be taken away would count as gone.
    if ((answer.status == 404 || answer.status == 410) && !answer.body.isEmpty())
        API::Deserialize<JsonValue>(answer.body);
    co_return answer;
}

} // namespace

void KRT::SetApiKeyHeader(const QString& key) {
    Singleton<Line>::Instance().apiKey = key.toUtf8();
}

DateTime KRT::Now() {
    const auto ahead = Singleton<Line>::Instance().ticksAhead;
    return ahead ? DateTime::FromTicks(ElapsedTicks() + *ahead, DateTime::Kind::Utc) : DateTime::UtcNow();
}

void KRT::RefusePage(const HttpResponse& answer) {
    // A few plain words are no page, whatever they say.
    if (answer.body.contains('<'))
        API::Deserialize<JsonValue>(answer.body);
}

void KRT::RefuseFalseSuccess(const HttpResponse& answer) {
    RefusePage(answer);
    if (IsRefusal(answer.body))
        throw HttpException(QStringLiteral("The portal has refused"), answer.status);
}

const ServiceClient& KRT::Client() {
    return Singleton<Line>::Instance().client;
}

ServiceCall KRT::CallOf(HttpRequest request, std::stop_token stop, std::optional<AppEvent> answerEvent) {
    return {.request = std::move(request),
            .stop = std::move(stop),
            .authorize = CreateRequest,
            .answered = HeedAnswer,
            .answerEvent = answerEvent};
}

} // namespace Velmora
