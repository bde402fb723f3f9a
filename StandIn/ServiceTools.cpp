#include "StandIn/ServiceTools.h"

#include "base/Clock.h"

#include <QDir>
#include <QJsonDocument>
#include <QSaveFile>
#include <QUuid>
#include <openssl/sha.h>

namespace Velmora {

namespace {

constexpr char16_t PageStyle[] = uR"(
:root { color-scheme: light dark; --back: #f3f4f7; --card: #fff; --text: #1b1e26; --soft: #646b7a; --line: #dde0e7;
        --accent: #2f62d9 }
@media (prefers-color-scheme: dark) {
  :root { --back: #15171c; --card: #20232b; --text: #eceef3; --soft: #9ba2b2; --line: #343946; --accent: #7da4ff } }
* { box-sizing: border-box }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px; background: var(--back);
       color: var(--text); font: 16px/1.5 Inter, system-ui, sans-serif }
main { width: 100%; max-width: 460px; padding: 40px; background: var(--card); border: 1px solid var(--line);
       border-radius: 16px; box-shadow: 0 12px 40px #0002 }
main:has(.sheet) { max-width: 1000px }
header { color: var(--accent); font-size: 13px; font-weight: 600; letter-spacing: .08em; text-transform: uppercase }
h1 { margin: 4px 0 8px; font-size: 26px; line-height: 1.25 }
p { margin: 0 0 24px; color: var(--soft) }
footer { margin-top: 24px; color: var(--soft); font-size: 13px }
small { display: block; color: var(--soft); font-size: 14px }
.choice { display: flex; gap: 16px; align-items: center; margin-top: 12px; padding: 16px; color: inherit;
          text-decoration: none; border: 1px solid var(--line); border-radius: 12px }
.choice:hover, .choice:focus-visible { outline: 2px solid var(--accent); outline-offset: -1px }
.badge { flex: none; display: grid; place-items: center; width: 48px; height: 48px; border-radius: 50%; color: #fff;
         font-weight: 600 }
.sheet { display: grid; gap: 20px; grid-template-columns: repeat(auto-fill, minmax(190px, 1fr)) }
.sheet img { display: block; width: 100%; aspect-ratio: 3/2; margin-bottom: 6px; object-fit: cover; border-radius: 8px }
input, button { display: block; width: 100%; margin-top: 12px; padding: 10px; font: inherit }
)";

} // namespace

HttpError::HttpError(const QJsonObject& errors)
    : HttpError(422, "These fields are at fault: " + errors.keys().join(u", ")) {
    body_["errors"] = errors;
}

HttpError HttpError::WithBodyField(const QString& name, const QJsonValue& value) const {
    HttpError extended = *this;
    extended.body_[name] = value;
    return extended;
}

AgencyAnswer HttpError::ToAnswer() const {
    return MakeJsonAnswer(body_, status_);
}

AgencyAnswer MakeJsonAnswer(const QJsonValue& value, int status) {
    const auto document = value.isArray() ? QJsonDocument(value.toArray()) : QJsonDocument(value.toObject());
    return AgencyAnswer::Json(document.toJson(QJsonDocument::Compact), status);
}

QJsonObject ParseJsonBody(const AgencyRequest& request) {
    if (!request.headers.Get("Content-Type").startsWith("application/json"))
        throw HttpError(415, "The body must be JSON.");
    const auto document = QJsonDocument::fromJson(request.body);
    if (!document.isObject())
        throw HttpError(400, "The body is no JSON object.");
    return document.object();
}

std::optional<QStringList> MatchPath(QStringView pattern, QStringView path) {
    const auto patternParts = pattern.split(u'?').first().split(u'/');
    const auto pathParts = path.split(u'/');
    if (patternParts.size() != pathParts.size())
        return {};
    QStringList values;
    for (qsizetype i = 0; i < patternParts.size(); ++i) {
        if (patternParts[i].startsWith(u'%') && !pathParts[i].isEmpty())
            values << pathParts[i].toString();
        else if (patternParts[i] != pathParts[i])
            return {};
    }
    return values;
}

QString DecodeFormText(QByteArray text) {
    return QUrl::fromPercentEncoding(text.replace('+', ' '));
}

QByteArrayList RawFormValues(const QByteArray& form, QStringView name) {
    QByteArrayList values;
    for (const QByteArray& pair : form.split('&'))
        if (const auto equalsSign = pair.indexOf('='); equalsSign > 0 && DecodeFormText(pair.first(equalsSign)) == name)
            values << pair.sliced(equalsSign + 1);
    return values;
}

QString FormValue(const QByteArray& form, QStringView name) {
    const auto values = RawFormValues(form, name);
    if (values.isEmpty())
        return {};
    return values.first().isEmpty() ? QStringLiteral("") : DecodeFormText(values.first());
}

QString GetCookie(const AgencyRequest& request, QStringView name) {
    for (const auto& [header, cookies] : request.headers)
        if (header.toLower() == "cookie")
            for (const QString& cookie : QString::fromUtf8(cookies).split(';'))
                if (cookie.section('=', 0, 0).trimmed() == name)
                    return cookie.section('=', 1);
    return {};
}

QDateTime GetCurrentUtcTime() {
    constexpr qint64 TicksAtEpoch = 621'355'968'000'000'000;
    return QDateTime::fromMSecsSinceEpoch((Clock::Current().UtcTicks() - TicksAtEpoch) / 10'000, Qt::UTC);
}

QJsonValue TimeAsJson(const QDateTime& time) {
    return time.isValid() ? QJsonValue(time.toUTC().toString(Qt::ISODateWithMs)) : QJsonValue();
}

QDateTime TimeFromJson(const QJsonValue& value) {
    return QDateTime::fromString(value.toString(), Qt::ISODateWithMs);
}

QString RandomText() {
    return QUuid::createUuid().toString(QUuid::Id128);
}

QByteArray Sha256Hex(QByteArrayView bytes) {
    // Use OpenSSL here. QCryptographicHash is so slow that it would delay uploads on a fast connection.
    QByteArray digest(SHA256_DIGEST_LENGTH, Qt::Uninitialized);
    SHA256(reinterpret_cast<const uchar*>(bytes.data()), size_t(bytes.size()), reinterpret_cast<uchar*>(digest.data()));
    return digest.toHex();
}

QJsonObject LoadJsonFile(const QString& path) {
    QFile file(path);
    if (!file.exists())
        return {};
    const auto document = file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()) : QJsonDocument();
    if (!document.isObject())
        throw Exception("The stand-in can't read " + path);
    return document.object();
}

void SaveJsonFile(const QString& path, const QJsonObject& state) {
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(QJsonDocument(state).toJson()) < 0 || !file.commit())
        throw Exception(QStringLiteral("The stand-in can't write %1: %2").arg(path, file.errorString()));
}

AgencyAnswer MakePageAnswer(const QString& title, const QString& body) {
    return AgencyAnswer::Html(
        QStringLiteral("<!doctype html><html lang=en><meta name=viewport content='width=device-width'>"
                       "<title>%1</title><style>%2</style><main><header>Contributor portal</header><h1>%1</h1>%3"
                       "<footer>The agency’s stand-in. Nothing leaves this computer.</footer></main>")
            .arg(title.toHtmlEscaped(), QStringView(PageStyle), body)
            .toUtf8());
}

} // namespace Velmora
