#include "previews/WebView.h"

#include "appkit/Theme.h"
#include "previews/PageScheme.h"

#include <QAccessible>
#include <QApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QWebEnginePage>

namespace Velmora {

namespace {

/// Texts from outside the program may contain HTML. This policy allows no scripts except our own files, and nothing
/// from other sites except pictures.
constexpr char ContentSecurityPolicy[] =
    R"(<!DOCTYPE html><meta charset="utf-8"><meta name="referrer" content="no-referrer">)"
    R"(<meta http-equiv="Content-Security-Policy" content="default-src 'none'; base-uri 'none';)"
    R"( form-action 'none'; script-src velmora:; connect-src velmora:;)"
    R"( style-src velmora: 'unsafe-inline';)"
    R"( img-src velmora: data: https: http://127.0.0.1:* http://localhost:*">)";

/// Each page loads this script from a file. A QWebEngineScript isn't reliable enough: after a crash, the web engine's
/// new process doesn't always get it.
constexpr char BridgeScript[] = R"(<script src="/pages/bridge.js"></script>)";

/// Texts up to this length are passed to a page as part of a script. Longer ones would block the main thread, so the
/// page fetches them from PageScheme.
constexpr qsizetype MaxScriptArgumentSize = 200'000;

constexpr QStringView BridgePrefix = u"velmora:";

/// Returns the address of the theme's style sheet. The web engine caches it, so each theme needs an address of its own.
QString ThemeAddress() {
    return Theme::IsDark() ? QStringLiteral("/theme.css?dark") : QStringLiteral("/theme.css?light");
}

bool HasScripts(const QString& html) {
    return html.contains(u"<script");
}

} // namespace

class WebView::Page final : public QWebEnginePage {
public:
    Page(QWebEngineProfile& profile, WebView& view) : QWebEnginePage(&profile, &view), view_(view) {}

protected:
    /// Allows only pages that WebView itself loads. Clicks on links never get here, because bridge.js handles them.
    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override {
        return isMainFrame && type == NavigationTypeTyped && url.scheme() == PageScheme::Name;
    }

    /// Receives the messages from bridge.js. They come through the console, because a page can use it from its first
    /// line on.
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel level, const QString& message, int,
                                  const QString&) override {
        WebView* view = &view_;
        if (message.startsWith(BridgePrefix))
            QMetaObject::invokeMethod(
                view, [=] { view->OnBridgeMessage(message.sliced(BridgePrefix.size())); }, Qt::QueuedConnection);
        else if (level == ErrorMessageLevel)
            QMetaObject::invokeMethod(view, [=] { view->Failed(message); }, Qt::QueuedConnection);
    }

private:
    WebView& view_;
};

WebView::WebView(const QString& name, QWebEngineProfile& profile, PageScheme& scheme, QWidget* parent)
    : QWebEngineView(parent), scheme_(scheme) {
    setObjectName(name);
    // Without a focus policy, setTabOrder would ignore this view.
    setFocusPolicy(Qt::StrongFocus);
    setPage(new Page(profile, *this));
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptDrops(false);
    page()->setBackgroundColor(Theme::Current().Content);
    onTheme_ = Theme::Changed.connect([this] { ShowTheme(); });
    connect(this, &QWebEngineView::renderProcessTerminated, this, &WebView::OnProcessTerminated, Qt::QueuedConnection);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget* before, QWidget* now) {
        // If another window had the focus, keep the control that was focused in this window before.
        if (before && before->window() == window() && !isAncestorOf(before) && isAncestorOf(now))
            previouslyFocused_ = before;
    });
}

void WebView::ShowPage(const QString& html) {
    ClearPage();
    html_ = html;
    wasRecovered_ = false;
    if (canReplaceContent_ && !HasScripts(html))
        SendCallToPage({}, html.toUtf8());
    else
        LoadPage();
}

void WebView::LoadPage() {
    canReplaceContent_ = false;
    const QString html = QString(html_).replace(R"("/theme.css")", '"' + ThemeAddress() + '"');
    QUrl address =
        scheme_.Serve(objectName(), QByteArray(ContentSecurityPolicy) + BridgeScript + html.toUtf8(), "text/html");
    address.setQuery(QString::number(++pageNumber_));
    load(address);
}

void WebView::CallFunction(const QString& function, const QByteArray& argument) {
    std::erase_if(latestCalls_, [&](const auto& call) { return call.first == function; });
    latestCalls_.emplace_back(function, argument);
    SendCallToPage(function, argument);
}

void WebView::SendCallToPage(const QString& function, const QByteArray& argument) {
    const bool isLong = argument.size() > MaxScriptArgumentSize;
    const QString text = isLong ? scheme_.Serve(objectName() + '/' + function, argument, "text/plain").path()
                                : QString::fromUtf8(argument);
    const QJsonDocument arguments(QJsonArray{pageNumber_, function, text, isLong});
    page()->runJavaScript("window.velmora?.call(..." + QString::fromUtf8(arguments.toJson(QJsonDocument::Compact))
                          + ')');
}

void WebView::ClearPage() {
    ++pageNumber_;
    html_.clear();
    latestCalls_.clear();
    scheme_.StopServing(objectName() + '/');
}

void WebView::OnBridgeMessage(const QString& message) {
    if (message.section(u':', 0, 0).toLongLong() != pageNumber_)
        return;
    const QString kind = message.section(u':', 1, 1);
    const QString text = message.section(u':', 2);
    if (kind == "loaded") {
        // `canReplaceContent_` is false while a whole page is being loaded. The theme may have changed during this
        // time, so set it again.
        if (!std::exchange(canReplaceContent_, !HasScripts(html_)))
            ShowTheme();
        if (wasRecovered_)
            for (const auto& [function, argument] : latestCalls_)
                SendCallToPage(function, argument);
        // When the window becomes active again, Qt tells screen readers that the web engine's inner widget has the
        // focus. Give this widget the page's title as its name, so that they have something to read aloud.
        if (QWidget* widget = focusProxy())
            widget->setAccessibleName(title());
        Loaded();
    } else if (kind == "painted") {
        Painted();
    } else if (kind == "link" || kind == "mouselink") {
        // A mouse click has moved the focus to this page. Return it, or Ctrl+A would select the text of the page, and
        // no longer the rows of the list.
        if (kind == "mouselink" && hasFocus() && previouslyFocused_ && previouslyFocused_->isVisible())
            previouslyFocused_->setFocus();
        LinkClicked(text);
    } else if (kind == "focused") {
        ReportFocusToScreenReader();
    } else if (kind == "event") {
        MessageReceived(text);
    }
}

void WebView::ReportFocusToScreenReader() {
    if (!QAccessible::isActive() || !hasFocus())
        return;
    if (QAccessibleInterface* control = QAccessible::queryAccessibleInterface(this)->focusChild()) {
        QAccessibleEvent event(control, QAccessible::Focus);
        QAccessible::updateAccessibility(&event);
    }
}

void WebView::ShowTheme() {
    page()->setBackgroundColor(Theme::Current().Content);
    page()->runJavaScript("window.velmora?.showTheme('" + ThemeAddress() + "')");
}

void WebView::OnProcessTerminated() {
    canReplaceContent_ = false;
    // Load the page again only once, because the page itself may have caused the crash.
    if (!html_.isEmpty() && !std::exchange(wasRecovered_, true))
        LoadPage();
}

} // namespace Velmora
