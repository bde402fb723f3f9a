#pragma once

#include "StandIn/AgencyMessages.h"
#include "base/Exception.h"

#include <QDateTime>
#include <QJsonArray>
#include <QJsonObject>

/// Functions with which the simulated services read requests and write answers.
namespace Velmora {

/// An error answer. When a service throws it, the server sends it to the client.
class HttpError : public Exception {
public:
    HttpError(int status, const QString& message) : Exception(message), status_(status), body_{{"message", message}} {}

    /// Creates an answer with status 422. `errors` contains messages for each invalid field.
    explicit HttpError(const QJsonObject& errors);

    /// Returns a copy with one more member in its JSON body.
    HttpError WithBodyField(const QString& name, const QJsonValue& value) const;

    AgencyAnswer ToAnswer() const;

private:
    int status_;
    QJsonObject body_;
};

/// Returns an answer with an object or array as its body.
AgencyAnswer MakeJsonAnswer(const QJsonValue& value, int status = 200);

/// Returns the body of a request. Throws HttpError if the body isn't a JSON object, or if the header Content-Type isn't
/// application/json.
QJsonObject ParseJsonBody(const AgencyRequest& request);

/// Compares a path with a pattern such as "batches/%1/releases/%2". Returns the parts of the path that stand for %1 and
/// %2, or nullopt if the path doesn't match. A query in the pattern is ignored.
std::optional<QStringList> MatchPath(QStringView pattern, QStringView path);

QString DecodeFormText(QByteArray text);

/// Returns all values of this name in a query or a form, without decoding them.
QByteArrayList RawFormValues(const QByteArray& form, QStringView name);

/// Returns the decoded value of this name in a query or a form. If there are several, returns the first one, and if
/// there is none, a null string.
QString FormValue(const QByteArray& form, QStringView name);

QString GetCookie(const AgencyRequest& request, QStringView name);

/// Returns the current time in UTC. It comes from the program's Clock, so tests can change it.
QDateTime GetCurrentUtcTime();

/// Converts a time to ISO 8601, and an invalid time to null.
QJsonValue TimeAsJson(const QDateTime& time);
QDateTime TimeFromJson(const QJsonValue& value);

/// Returns 32 random digits and letters, for tokens and keys.
QString RandomText();

/// Returns the SHA-256 digest in lower-case hexadecimal digits.
QByteArray Sha256Hex(QByteArrayView bytes);

/// Reads the data that a service has stored with SaveJsonFile. Returns an empty object if the file doesn't exist, and
/// throws if it can't be read.
QJsonObject LoadJsonFile(const QString& path);
void SaveJsonFile(const QString& path, const QJsonObject& state);

/// Returns a web page of the agency. `body` is HTML. The colours follow the browser's light or dark theme.
AgencyAnswer MakePageAnswer(const QString& title, const QString& body);

} // namespace Velmora
