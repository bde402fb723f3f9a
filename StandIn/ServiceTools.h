#pragma once

#include "StandIn/AgencyMessages.h"
#include "base/Exception.h"

#include <QDateTime>
#include <QJsonArray>
#include <QJsonObject>

/// What the stand-in's services need to read requests and to answer them.
namespace Velmora {

/// Thrown anywhere in a service, it becomes the answer.
class HttpError : public Exception {
public:
    HttpError(int status, const QString& message) : Exception(message), status_(status), body_{{"message", message}} {}

    /// With status 422: the texts about each field that is at fault.
    explicit HttpError(const QJsonObject& errors);

    /// Adds a member to its body.
    HttpError WithMember(const QString& name, const QJsonValue& value) const;

    AgencyAnswer ToAnswer() const;

private:
    int status_;
    QJsonObject body_;
};

/// Of an object or an array.
AgencyAnswer MakeJsonAnswer(const QJsonValue& value, int status = 200);

/// Refuses what is no JSON object, or doesn't say that it is.
QJsonObject ParseJsonBody(const AgencyRequest& request);

/// What stands in a path for the %1, %2 … of a pattern, whose query doesn't count. None when it is another path.
std::optional<QStringList> MatchPath(QStringView pattern, QStringView path);

QString DecodeFormText(QByteArray text);

/// The values of a name in a query or a form, still encoded.
QByteArrayList RawFormValues(const QByteArray& form, QStringView name);

/// The first of them, decoded. Null when there is none.
QString FormValue(const QByteArray& form, QStringView name);

QString GetCookie(const AgencyRequest& request, QStringView name);

/// In UTC, by the program's Clock, which a test may set.
QDateTime AgencyNow();

/// In ISO 8601, or null for no time.
QJsonValue TimeAsJson(const QDateTime& time);
QDateTime TimeFromJson(const QJsonValue& value);

/// Letters and digits that nobody can guess.
QString RandomText();

/// In lower-case hexadecimal digits.
QByteArray Sha256Hex(QByteArrayView bytes);

/// What a service keeps across restarts. A file that is not there reads as empty; other failures throw.
QJsonObject LoadState(const QString& path);
void SaveState(const QString& path, const QJsonObject& state);

/// A page of the agency for the browser, light or dark as that is. The body is HTML.
AgencyAnswer MakePageAnswer(const QString& title, const QString& body);

} // namespace Velmora
