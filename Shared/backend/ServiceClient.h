#pragma once

#include "backend/API.h"
#include "runtime/VL.h"

namespace Velmora {

enum class AppEvent;

/// A request to a service, with optional functions that ServiceClient calls before and after sending it.
struct ServiceCall {
    HttpRequest request;
    std::stop_token stop = {};
    /// Runs once before the first attempt, for example to sign in.
    std::function<Task<>()> signIn = {};
    /// Runs before each attempt. Returns the request with additions such as an access token.
    std::function<Task<HttpRequest>(HttpRequest)> authorize = {};
    /// Runs after each attempt. Returns the same answer or another one, for example after following a redirect.
    std::function<Task<HttpResponse>(HttpResponse)> onAnswer = {};
    /// Throws if an answer has a successful status but isn't the expected one, for example if it is a sign-in page.
    std::function<void(const HttpResponse&)> checkAnswer = {};
    /// If this is set, SendAndParseAsync sends the answer's body to our backend as this event, even if the answer's
    /// status is an error. With Rules::parsesBeforeStatusCheck, it usually leaves out a body that it can't parse.
    std::optional<AppEvent> answerEvent = {};
    /// Prevents further attempts, even after an error that may be temporary.
    bool sendOnce = false;
};

/// Parses the body of an answer like API::Deserialize, but on the pool, since parsing a large answer takes long.
template <typename T>
Task<T> DeserializeAsync(QByteArray text) {
    return OnPool([text = std::move(text)] { return API::Deserialize<T>(text); });
}

/// Waits for a task and returns its result. If the task throws, reports the exception as this event and throws it
/// again.
template <typename T>
Task<T> ReportFailureAs(AppEvent event, Task<T> task, QString content = {}) {
    try {
        co_return co_await std::move(task);
    } catch (...) {
        VL::ReportAppEvent(event, std::current_exception(), content);
        throw;
    }
}

/// Sends requests to a service, repeats them after errors that may be temporary, and parses the answers. The clients of
/// the portal and of most other services use this class. A call continues even if its client is destroyed.
class ServiceClient {
public:
    struct Rules {
        /// A failed call is reported as this event.
        AppEvent failureEvent;
        /// How long to wait before the second attempt, before the third, and so on. Two numbers allow three attempts.
        std::vector<int> retryDelaySeconds;
        /// Returns the text of the APIHttpException that a failed call throws. `answer` is null if no answer came.
        /// Without this function, the text contains the status of the answer.
        QString (*failureText)(const HttpResponse* answer) = nullptr;
        bool reportsCancellation = true;
        bool reportsHeaders = false;
        /// Parses an answer even if its status is an error. If it can't be parsed, the call throws APIParseException
        /// instead of APIHttpException. So a proxy's error page doesn't count as a refusal by the service.
        bool parsesBeforeStatusCheck = false;
    };

    ServiceClient(HttpClient::Settings settings, Rules rules) : http_(std::move(settings)), rules_(std::move(rules)) {}

    /// Sends a request, and repeats it if the answer's status shows an error that may be temporary. Returns the last
    /// answer. If no answer comes, throws the exception of HttpClient without another attempt. Reports nothing.
    Task<HttpResponse> SendAsync(ServiceCall call) const { return SendWithRetries(*this, std::move(call)); }

    /// Sends a request like SendAsync, and parses the answer as a T. If T is QByteArray, returns the body unparsed.
    /// `checkRecord` may throw to reject the parsed answer. Reports a failure to our backend, and throws it as one of
    /// the exceptions in APIExceptions.h.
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
            // A request with `sendOnce` isn't repeated here, but the caller may repeat it, depending on the status. So
            // check the status before parsing. Otherwise, a proxy's web page would cause a parse error that hides the
            // status.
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
