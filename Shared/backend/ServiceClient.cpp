#include "backend/ServiceClient.h"

#include "runtime/Dbs.h"
#include "runtime/Literals.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// Nobody reads more of an answer in a report, and some have many megabytes.
constexpr qsizetype ReportedBytes = 64'000;

QString Describe(const HttpRequest& request, const HttpResponse* answer, bool withHeaders) {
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
        lines << QString::fromUtf8(answer->body.left(ReportedBytes));
    return lines.join('\n');
}

} // namespace

Task<HttpResponse> ServiceClient::Send(ServiceClient client, ServiceCall call) {
    if (call.signIn)
        co_await call.signIn();
    const std::vector<int>& waits = client.rules_.waits;
    for (size_t attempt = 0;; ++attempt) {
        HttpRequest request = call.request;
        request.goesOnce |= call.isSentOnce;
        if (call.authorize)
            request = co_await call.authorize(std::move(request));
        HttpResponse answer = co_await client.http_.Send(std::move(request), call.stop);
        if (call.answered)
            answer = co_await call.answered(std::move(answer));
        if (call.isSentOnce || attempt == waits.size() || !API::WorthRetrying(answer.status))
            co_return answer;
        if (waits[attempt] > 0)
            co_await Delay(waits[attempt] * 1000LL, call.stop);
    }
}

void ServiceClient::RequireSuccess(const ServiceCall& call, const HttpResponse& answer) {
    if (call.answerEvent)
        VL::ReportAppEvent(*call.answerEvent, nullptr, QString::fromUtf8(answer.body));
    answer.RequireSuccess();
    if (call.check)
        call.check(answer);
}

void ServiceClient::Fail(const ServiceCall& call, const HttpResponse* answer) const {
    const auto failure = std::current_exception();
    try {
        throw;
    } catch (const TaskCancelled&) {
        if (!rules_.reportsCancellation)
            throw;
    } catch (...) { // NOLINT(bugprone-empty-catch): reported and thrown below
    }
    VL::ReportAppEvent(rules_.failed, failure, Describe(call.request, answer, rules_.reportsHeaders));
    API::Rethrow(failure, rules_.failureText ? rules_.failureText(answer) : answer ? MessageOf(failure) : QString());
}

} // namespace Velmora
