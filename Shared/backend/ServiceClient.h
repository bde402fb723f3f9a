#pragma once

#include "backend/API.h"
#include "runtime/VL.h"

namespace Velmora {

enum class AppEvent;

/// One request to a service, and what its client does around the attempts. Every hook may be left out.
struct ServiceCall {
    HttpRequest request;
    std::stop_token stop = {};
    /// Once, before the first attempt.
    std::function<Task<>()> signIn = {};
    /// Before each attempt: gives the request as it is to be sent.
    std::function<Task<HttpRequest>(HttpRequest)> authorize = {};
    /// After each attempt: gives the answer that counts.
    std::function<Task<HttpResponse>(HttpResponse)> onAnswer = {};
    /// Throws when a successful answer is not the one that was asked for.
    std::function<void(const HttpResponse&)> checkAnswer = {};
    /// Reported with the body of the answer, whatever its status.
    std::optional<AppEvent> answerEvent = {};
    /// Whatever the answer is.
    bool sendOnce = false;
};

/// Reads an answer's body as API::Deserialize does, off the main thread.
template <typename T>
Task<T> DeserializeAsync(QByteArray text) {
    return OnPool([text = std::move(text)] { return API::Deserialize<T>(text); });
}

/// Ends as the task does, and reports its failure as that event first.
template <typename T>
Task<T> ReportFailureAs(AppEvent event, Task<T> task, QString content = {}) {
    try {
        co_return co_await std::move(task);
    } catch (...) {
        VL::ReportAppEvent(event, std::current_exception(), content);
        throw;
    }
}

/// The request loop and the reading of answers that the clients of all services share. Calls outlive their client.
class ServiceClient {
public:
    struct Rules {
        /// Reported when a call fails.
        AppEvent failureEvent;
        /// In seconds, before the second attempt, the third, and so on. There are no more attempts than that.
        std::vector<int> retryDelaySeconds;
        /// What an APIHttpException says. The answer is null when none came. None: which status it has.
        QString (*failureText)(const HttpResponse* answer) = nullptr;
        bool reportsCancellation = true;
        bool reportsHeaders = false;
        /// A refusal must be readable as the record too; one that is not fails as an unreadable answer.
        bool parsesBeforeStatusCheck = false;
    };

    ServiceClient(HttpClient::Settings settings, Rules rules) : http_(std::move(settings)), rules_(std::move(rules)) {}

    /// Sends until the status is not worth another attempt or none is left, and returns the last answer. A failure
    /// without an answer ends it at once, as HttpClient throws it. Nothing is reported.
    Task<HttpResponse> SendAsync(ServiceCall call) const { return SendWithRetries(*this, std::move(call)); }

    /// The successful answer as a record, or its body as it is for QByteArray. `accept` may refuse the record by
    /// throwing. Failures are reported, and thrown as API::Rethrow does.
    template <typename T>
    Task<T> SendAndParseAsync(ServiceCall call, void (*checkRecord)(const T&) = nullptr) const {
        return SendAndParse<T>(*this, std::move(call), checkRecord);
    }

private:
    static Task<HttpResponse> SendWithRetries(ServiceClient client, ServiceCall call);
    static void RequireSuccess(const ServiceCall& call, const HttpResponse& answer);
    [[noreturn]] void ReportAndRethrow(const ServiceCall& call, const HttpResponse* answer) const;

    template <typename T>
    static Task<T> SendAndParse(ServiceClient client, ServiceCall call, void (*checkRecord)(const T&)) {
        std::optional<HttpResponse> answer;
        try {
            answer = co_await SendWithRetries(client, call);
            // Whether another attempt follows is up to the caller then. A page from somewhere on the way must not hide
            // the status by which that is decided.
            const bool callerMayRetry = call.sendOnce && API::WorthRetrying(answer->status);
            const bool parsesFirst = client.rules_.parsesBeforeStatusCheck && !callerMayRetry;
            if (!parsesFirst)
                RequireSuccess(call, *answer);
            T result;
            if constexpr (std::same_as<T, QByteArray>)
                result = answer->body;
            else
                result = co_await DeserializeAsync<T>(answer->body);
            if (parsesFirst)
                RequireSuccess(call, *answer);
            if (checkRecord)
                checkRecord(result);
            co_return result;
        } catch (...) {
            client.ReportAndRethrow(call, answer ? &*answer : nullptr);
        }
    }

    HttpClient http_;
    Rules rules_;
};

} // namespace Velmora
