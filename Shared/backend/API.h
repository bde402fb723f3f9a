#pragma once

#include "backend/APIExceptions.h"
#include "base/HttpClient.h"
#include "base/Json.h"

namespace Velmora {

/// The answer of an operation that has nothing to tell.
struct APIVoid {};

/// What a service may send in place of what was asked for.
struct APIMessage {
    QString message;

    template <class V>
    void Fields(V& v) {
        v("message", message);
    }
};

/// Lists for which the portal may answer with an APIMessage instead. They specialise this.
template <typename T>
constexpr bool CanBeReplacedByMessage = false;

/// What the clients of all outside services have in common.
class API {
public:
    static QString UserAgent();

    /// What a client sends along with every request: one that speaks JSON, or one that also reads pages.
    static HttpHeaders JsonHeaders();
    static HttpHeaders JsonAndHtmlHeaders();

    /// Whether a later attempt may succeed after an answer with this status.
    static bool WorthRetrying(int status);

    /// Writes a message. Reports and throws when that fails.
    template <typename T>
    static QByteArray Serialize(const T& message) {
        try {
            return Json::Write(message);
        } catch (const std::exception&) {
            ThrowSerializationFailure(std::current_exception());
        }
    }

    /// Reads an answer's body. Reports and throws when it is something else.
    template <typename T>
    static T Deserialize(const QByteArray& text) {
        if constexpr (std::same_as<T, APIVoid>) {
            return {};
        } else {
            try {
                // In place of a list, null would pass for an empty one.
                if (auto answer = Json::Read<std::optional<T>>(text))
                    return std::move(*answer);
                throw JsonException(QStringLiteral("The answer is null"));
            } catch (const JsonException&) {
                ThrowUnreadableAnswer(text, std::current_exception(), CanBeReplacedByMessage<T>);
            }
        }
    }

    /// Services tell times with or without a zone. The program keeps the UTC time, and without a zone.
    static std::optional<DateTime> DateAsUnspecifiedKind(const std::optional<DateTime>& value);

    /// An answer's status for the event log. Null: none came.
    static QString GetHttpErrorString(const HttpResponse* response);

    /// Turns a failure of HttpClient into the one that the callers of services know: a time-out into
    /// APITimeoutException, a failed exchange into APIHttpException with the service's text, if it has answered. Others
    /// stay as they are.
    [[noreturn]] static void RethrowAsAPIException(const std::exception_ptr& failure, const QString& text = {});

private:
    [[noreturn]] static void ThrowSerializationFailure(const std::exception_ptr& failure);
    [[noreturn]] static void ThrowUnreadableAnswer(const QByteArray& text, const std::exception_ptr& failure,
                                                   bool mayBeMessage);
};

} // namespace Velmora
