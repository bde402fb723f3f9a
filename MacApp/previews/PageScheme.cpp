/*
 * Answers the web engine's requests for addresses of the program's own scheme. requestStarted
 * tries three sources in order: the theme's style sheet, which is built for each request, the
 * contents that Serve keeps in memory, and a local file that PageLinks finds for the path. If none
 * of them fits, the request fails as not found. Serve hands out the addresses that requestStarted
 * later looks up, while StopServing drops entries by name.
 */
#include "previews/PageScheme.h"

#include "appkit/Theme.h"
#include "previews/PageLinks.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>

namespace Velmora {

namespace {

/// Returns a style sheet that defines the theme's font and colours as CSS variables. All pages use them.
QByteArray BuildThemeCSS(bool isDark) {
    const Theme::Colors& theme = Theme::GetColors(isDark);
    // The colour is a copy, so the theme's own colour keeps its alpha. The tint is written below
    // with an alpha of 0.140 for the dark theme and 0.100 for the light one.
    const auto makeTranslucent = [&](QColor color) {
        color.setAlphaF(isDark ? 0.14f : 0.1f);
        return color;
    };
    const std::pair<const char*, QColor> colors[] = {
        {"text", theme.Text},
        {"secondary", theme.Secondary},
        {"disabled", theme.Disabled},
        {"content", theme.Content},
        {"ground", theme.Chrome},
        {"stripe", theme.Stripe},
        {"raised", theme.Raised},
        {"hover", theme.Hover},
        {"rule", theme.Hover},
        {"hairline", theme.Hairline},
        {"border", theme.Border},
        {"outline", theme.Outline},
        {"button", theme.Button},
        {"button-hover", theme.ButtonHover},
        {"button-pressed", theme.ButtonPressed},
        {"selection", theme.Selection},
        {"accent", theme.Accent},
        {"accent-hover", theme.AccentHover},
        {"on-accent", theme.OnAccent},
        {"accent-ink", theme.AccentText},
        {"success", theme.Success},
        {"warning", theme.Warning},
        {"error", theme.Error},
        {"accent-soft", makeTranslucent(theme.AccentText)},
        {"success-soft", makeTranslucent(theme.Success)},
        {"warning-soft", makeTranslucent(theme.Warning)},
        {"error-soft", makeTranslucent(theme.Error)},
    };
    // The block stays open here. The text appended at the end starts with its closing brace, so
    // the colour variables land inside :root.
    QString css = QStringLiteral(":root { color-scheme: %1; --dark: %2; --family: \"%3\", sans-serif;")
                      .arg(isDark ? "dark" : "light", isDark ? "1" : "0", Theme::Font().family());
    // An opaque white under "content", for example, becomes "--content: rgba(255, 255, 255,
    // 1.000);".
    for (const auto& [name, color] : colors)
        css += QString::asprintf(" --%s: rgba(%d, %d, %d, %.3f);", name, color.red(), color.green(), color.blue(),
                                 color.alphaF());
    // The scroll bars look like those of the program's lists.
    return css.toUtf8() + R"( }
        ::-webkit-scrollbar { width: 12px; height: 12px; }
        ::-webkit-scrollbar-corner { background: none; }
        ::-webkit-scrollbar-thumb {
            min-height: 32px; border: 3px solid transparent; border-radius: 6px;
            background: var(--border) padding-box;
        }
        ::-webkit-scrollbar-thumb:hover { background-color: var(--disabled); })";
}

QByteArray GetMimeType(const QString& file) {
    static const QHash<QString, QByteArray> types{{"css", "text/css"},          {"js", "text/javascript"},
                                                  {"json", "application/json"}, {"svg", "image/svg+xml"},
                                                  {"jpg", "image/jpeg"},        {"png", "image/png"}};
    // Only the part after the last dot counts, so chart.min.js is sent as text/javascript. A
    // suffix that isn't in the table gives text/plain.
    return types.value(QFileInfo(file).suffix(), "text/plain");
}

void Reply(QWebEngineUrlRequestJob* job, const QByteArray& mimeType, const QByteArray& content) {
    // The engine may still read the buffer after this function has returned, so the job owns it
    // and deletes it later.
    auto* buffer = new QBuffer(job);
    buffer->setData(content);
    job->reply(mimeType, buffer);
}

} // namespace

void PageScheme::Register() {
    // If the scheme isn't registered yet, schemeByName returns one with an empty name. A repeated
    // call therefore ends here.
    if (!QWebEngineUrlScheme::schemeByName(Name).name().isEmpty())
        return;
    QWebEngineUrlScheme scheme(Name);
    // This syntax makes "app" the host of each address, so that path() returns only the part after
    // it, such as "/served/1".
    scheme.setSyntax(QWebEngineUrlScheme::Syntax::Host);
    scheme.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled);
    QWebEngineUrlScheme::registerScheme(scheme);
}

QUrl PageScheme::Serve(const QString& name, QByteArray content, QByteArray mimeType) {
    // The first call gives "/served/1" and the next one "/served/2", even for the same name. The
    // engine therefore can't show a cached answer for replaced content.
    const QString path = QStringLiteral("/served/%1").arg(++lastNumber_);
    served_.insert(name, {path, std::move(content), std::move(mimeType)});
    return QUrl(Name + QStringLiteral("://app") + path);
}

void PageScheme::StopServing(const QString& prefix) {
    // The prefix is compared with names, not paths. "webViewStats/" removes the long texts of that
    // view, but keeps its page, which is stored as "webViewStats".
    served_.removeIf([&](const auto& entry) { return entry.key().startsWith(prefix); });
}

void PageScheme::requestStarted(QWebEngineUrlRequestJob* job) {
    const QString path = job->requestUrl().path();
    if (path == "/theme.css")
        // Send the theme that the address asks for, even if the window has another one by now. The engine caches the
        // answer under this address.
        return Reply(job, "text/css", BuildThemeCSS(job->requestUrl().query() == "dark"));
    // The table is keyed by name, but a request knows only the path, so the entries are compared
    // one by one.
    for (const ServedContent& served : std::as_const(served_))
        if (served.path == path)
            return Reply(job, served.mimeType, served.content);
    const QString name = PageLinks::GetLocalFileForUrlPath(path);
    // The job owns the file, as the engine reads it after this function has returned. If opening
    // fails, the file is deleted together with the job.
    auto* file = new QFile(name, job);
    if (!name.isEmpty() && file->open(QIODevice::ReadOnly))
        job->reply(GetMimeType(name), file);
    else
        job->fail(QWebEngineUrlRequestJob::UrlNotFound);
}

} // namespace Velmora
