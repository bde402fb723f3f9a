#pragma once

#include "backend/APIExceptions.h"
#include "base/HttpClient.h"
#include "base/Json.h"

namespace Velmora {

/// The result type of requests whose answer contains no data. The body of the answer isn't parsed.
struct APIVoid {};

/// The portal may answer with this message instead of a list, to explain why there is no list.
struct APIMessage {
    QString message;

    template <class V>
    void Fields(V& v) {
        v("message", message);
    }
};

/// True for types of lists that the portal may replace by an APIMessage, such as KRT_Reviews. The header file of each
/// such list specialises this constant.
template <typename T>
constexpr bool CanBeReplacedByMessage = false;

/// Functions that the clients of all outside services share.
class API {
public:
    static QString UserAgent();

    /// These two functions return headers for all requests of a client. Use the first one if the service only answers
    /// with JSON, and the second one if it also sends web pages.
    static HttpHeaders JsonHeaders();
    static HttpHeaders JsonAndHtmlHeaders();

    /// True if a request that was answered with this HTTP status may succeed at the next attempt.
    static bool WorthRetrying(int status);

    /// Converts a message to JSON. If that fails, reports the exception and throws it again.
    template <typename T>
    static QByteArray Serialize(const T& message) {
        try {
            return Json::Write(message);
        } catch (const std::exception&) {
            ThrowSerializationFailure(std::current_exception());
        }
    }

    /// Parses the body of an answer. Throws APIParseException if the body isn't a valid T. If the portal has sent an
    /// APIMessage instead of a list, throws an Exception with the message's text.
    ///
    /// Reports these failures to our backend. But if T is a list that the portal may replace by an APIMessage, the
    /// caller must report an APIParseException itself, as ServiceClient does.
    template <typename T>
    static T Deserialize(const QByteArray& text) {
        if constexpr (std::same_as<T, APIVoid>) {
            return {};
        } else {
            try {
                // Read an optional value. Otherwise, the answer `null` would count as an empty list.
                if (auto answer = Json::Read<std::optional<T>>(text))
                    return std::move(*answer);
                throw JsonException(QStringLiteral("The answer is null"));
            } catch (const JsonException&) {
                ThrowUnreadableAnswer(text, std::current_exception(), CanBeReplacedByMessage<T>);
            }
        }
    }

    /// Converts a time from a service to UTC, and removes the time zone. A time without a zone stays as it is. If the
    /// time in UTC would be before the year 1 or after the year 9999, reports this to our backend and returns none.
    static std::optional<DateTime> DateAsUnspecifiedKind(const std::optional<DateTime>& value);

    /// Returns the status of an answer as a text for reports. `response` is null if no answer came.
    static QString GetHttpErrorString(const HttpResponse* response);

    /// Converts an exception of HttpClient into one for the callers of services: HttpTimeout into APITimeoutException,
    /// and HttpException into APIHttpException. `text` explains the failure to the user. If it is empty and no answer
    /// came, the exception says that the server can't be reached. Throws any other exception unchanged.
    [[noreturn]] static void RethrowAsAPIException(const std::exception_ptr& failure, const QString& text = {});

private:
    [[noreturn]] static void ThrowSerializationFailure(const std::exception_ptr& failure);
    [[noreturn]] static void ThrowUnreadableAnswer(const QByteArray& text, const std::exception_ptr& failure,
                                                   bool mayBeMessage);
};

} // namespace Velmora
