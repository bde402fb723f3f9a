#include "backend/API.h"

#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"

namespace Velmora {

namespace {

constexpr int RetriedStatusCodes[] = {408, 429, 500, 502, 503, 504};

HttpHeaders DefaultHeaders(const QByteArray& accept) {
    return {{"Cache-Control", "no-cache"}, {"Accept", accept}, {"User-Agent", API::UserAgent().toLatin1()}};
}

std::optional<QString> TryReadMessage(const QByteArray& text) {
    try {
        return Json::Read<APIMessage>(text).message;
    } catch (const JsonException&) {
        return {};
    }
}

} // namespace

APITimeoutException::APITimeoutException() : Exception(Env::rsc(Phrase::ServerTimedOut)) {}

APIHttpException::APIHttpException(std::optional<int> status, const QString& text)
    : Exception(QStringLiteral("%1 %2").arg(status.value_or(0)).arg(text).trimmed()), status_(status), text_(text) {}

bool APIHttpException::WorthRetrying() const {
    return !status_ || API::WorthRetrying(*status_);
}

APIKRTAuthException::APIKRTAuthException() : Exception(Env::rsc(Phrase::NotSignedIn)) {}

APIKRTEmptyAuthException::APIKRTEmptyAuthException() : Exception(Env::rsc(Phrase::UserNameOrPasswordMissing)) {}

TRUAuthException::TRUAuthException() : Exception(Env::rsc(Phrase::AccountingSignInFailed)) {}

APIContributionNotFoundException::APIContributionNotFoundException()
    : Exception(QStringLiteral("404 ") + Env::rsc(Phrase::ServerError)) {}

APIParseException::APIParseException(std::exception_ptr cause)
    : Exception(Env::rsc(Phrase::AnswerUnreadable), std::move(cause)) {}

QString API::UserAgent() {
    const auto& environment = Env::Current();
    const auto orUnknown = [](const QString& text) { return text.isEmpty() ? QStringLiteral("unknown") : text; };
    const auto system = orUnknown(environment.OsVersion).remove(u'(').remove(u')');
    return QStringLiteral("%1/%2 (%3; %4)")
        .arg(Env::SoftName(), orUnknown(environment.SoftVersion.toString()), orUnknown(environment.PlatformName),
             system);
}

HttpHeaders API::JsonHeaders() {
    return DefaultHeaders("application/json");
}

HttpHeaders API::JsonAndHtmlHeaders() {
    return DefaultHeaders("application/json, text/html;q=0.9, */*;q=0.8");
}

bool API::WorthRetrying(int status) {
    // After 401, the clients discard their access token. So the next attempt uses a new one.
    return status == 401 || std::ranges::count(RetriedStatusCodes, status) > 0;
}

std::optional<DateTime> API::DateAsUnspecifiedKind(const std::optional<DateTime>& value) {
    if (!value || value->GetKind() == DateTime::Kind::Unspecified)
        return value;
    const DateTime utc = value->ToUtc();
    // DateTime only supports the years 1 to 9999. Close to these limits, a local time may have no equivalent in UTC. In
    // this case, converting it to UTC and back leads to another time.
    if (value->GetKind() == DateTime::Kind::Local && utc.ToLocal().Ticks() != value->Ticks()) {
        VL::ReportAppEvent(AppEvent::DateNotNormalized,
                           std::make_exception_ptr(Exception(QStringLiteral("The time is outside the calendar"))));
        return {};
    }
    return utc.RelabelAs(DateTime::Kind::Unspecified);
}

QString API::GetHttpErrorString(const HttpResponse* response) {
    return response ? QStringLiteral("%1 %2").arg(response->status).arg(response->reason) : QStringLiteral("no answer");
}

void API::RethrowAsAPIException(const std::exception_ptr& failure, const QString& text) {
    try {
        std::rethrow_exception(failure);
    } catch (const HttpTimeout&) {
        throw APITimeoutException();
    } catch (const HttpException& e) {
        // If no answer came and the caller has no text for the user, say that the server can't be reached. The text of
        // `e` comes from the HTTP library, and users wouldn't understand it.
        throw APIHttpException(e.Status(), e.Status() || !text.isEmpty() ? text : Env::rsc(Phrase::ServerUnreachable));
    }
}

void API::ThrowSerializationFailure(const std::exception_ptr& failure) {
    VL::ReportAppEvent(AppEvent::JsonNotWritten, failure);
    std::rethrow_exception(failure);
}

void API::ThrowUnreadableAnswer(const QByteArray& text, const std::exception_ptr& failure, bool mayBeMessage) {
    const auto body = QString::fromUtf8(text);
    const auto message = mayBeMessage ? TryReadMessage(text) : std::nullopt;
    if (message)
        VL::ReportAppEvent(AppEvent::AnswerListUnreadable, failure, QStringLiteral("%1: %2").arg(*message, body));
    else if (!mayBeMessage)
        VL::ReportAppEvent(AppEvent::AnswerUnreadable, failure, QStringLiteral("Answer: ") + body);
    if (message && !message->isEmpty())
        throw Exception(*message);
    // Don't pass `failure` as the cause: the user would see the parser's technical text.
    throw APIParseException(nullptr);
}

} // namespace Velmora
