#include "backend/ServiceClient.h"

#include "runtime/Dbs.h"
#include "runtime/Literals.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// A report contains only the beginning of an answer, since some answers have many megabytes.
constexpr qsizetype MaxReportedBytes = 64'000;

QString DescribeCall(const HttpRequest& request, const HttpResponse* answer, bool withHeaders) {
    QStringList lines = {
        API::GetHttpErrorString(answer),
        QString::fromLatin1(request.method) + ' ' + request.address,
        Dbs::Options().KeywordLanguage().Locale,
        request.body ? QString::fromUtf8(request.body->bytes) : Literals::MissingValue.toString(),
    };
    if (answer && withHeaders)
        for (const auto& [name, value] : answer->headers)
            lines << QString::fromUtf8(name + ": " + value);
    if (answer)
        lines << QString::fromUtf8(answer->body.left(MaxReportedBytes));
    return lines.join('\n');
}

} // namespace

Task<HttpResponse> ServiceClient::SendWithRetries(ServiceClient client, ServiceCall call) {
    if (call.signIn)
        co_await call.signIn();
    const std::vector<int>& delays = client.rules_.retryDelaySeconds;
    for (size_t attempt = 0;; ++attempt) {
        HttpRequest request = call.request;
        request.sendOnce |= call.sendOnce;
        if (call.authorize)
            request = co_await call.authorize(std::move(request));
        HttpResponse answer = co_await client.http_.Send(std::move(request), call.stop);
        if (call.onAnswer)
            answer = co_await call.onAnswer(std::move(answer));
        if (call.sendOnce || attempt == delays.size() || !API::WorthRetrying(answer.status))
            co_return answer;
        if (delays[attempt] > 0)
            co_await Delay(delays[attempt] * 1000LL, call.stop);
    }
}

void ServiceClient::RequireSuccess(const ServiceCall& call, const HttpResponse& answer) {
    if (call.answerEvent)
        VL::ReportAppEvent(*call.answerEvent, nullptr, QString::fromUtf8(answer.body));
    answer.RequireSuccess();
    if (call.checkAnswer)
        call.checkAnswer(answer);
}

void ServiceClient::ReportAndRethrow(const ServiceCall& call, const HttpResponse* answer) const {
    const auto failure = std::current_exception();
    try {
        throw;
    } catch (const TaskCancelled&) {
        if (!rules_.reportsCancellation)
            throw;
    } catch (...) { // NOLINT(bugprone-empty-catch): reported and thrown below
    }
    VL::ReportAppEvent(rules_.failureEvent, failure, DescribeCall(call.request, answer, rules_.reportsHeaders));
    API::RethrowAsAPIException(failure, rules_.failureText ? rules_.failureText(answer)
                                        : answer           ? GetMessage(failure)
                                                           : QString());
}

} // namespace Velmora
