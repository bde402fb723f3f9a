#pragma once

#include "base/Event.h"

#include <QPointer>
#include <QWebEngineView>

class QWebEngineProfile;

namespace Velmora {

class PageScheme;

/// A web view that shows only the program's own pages. It communicates with the script resources/pages/bridge.js, which
/// is part of every page. If the web engine's process crashes, the view loads its page again.
class WebView final : public QWebEngineView {
    Q_OBJECT

public:
    WebView(const QString& name, QWebEngineProfile& profile, PageScheme& scheme, QWidget* parent);

    // All events except Failed are raised only for the page that was last passed to ShowPage. Messages from earlier
    // pages are ignored. A listener may open a dialog, because the web engine doesn't wait until the listener returns.

    /// The page has been loaded, so its functions can be called.
    Event<> Loaded;
    /// The page has appeared on the screen.
    Event<> Painted;
    /// The user clicked a link. The text is the link's `href`.
    Event<QString> LinkClicked;
    /// A script of the page has called `app.event_` with this text.
    Event<QString> MessageReceived;
    /// A script of the page has failed, or the page has tried to load something that isn't allowed.
    Event<QString> Failed;

    void ShowPage(const QString& html);

    /// The menu commands Copy and Select All call these two functions by their names.
    Q_INVOKABLE void copy() { triggerPageAction(QWebEnginePage::Copy); }

    Q_INVOKABLE void selectAll() { triggerPageAction(QWebEnginePage::SelectAll); }

    /// Calls a global JavaScript function of the page, with a text as its argument. The page runs these calls one after
    /// the other.
    void CallFunction(const QString& function, const QByteArray& argument);

    /// Call this when the page is no longer needed. Its messages are then ignored, and it isn't loaded again after a
    /// crash.
    void ClearPage();

private:
    class Page;

    void LoadPage();
    void OnBridgeMessage(const QString& message);
    void SendCallToPage(const QString& function, const QByteArray& argument);
    /// Tells screen readers which control of the page has the focus. When the view gets the focus, the web engine
    /// itself reports only the whole page, or nothing.
    void ReportFocusToScreenReader();
    void ShowTheme();
    void OnProcessTerminated();

    PageScheme& scheme_;
    QString html_;
    /// The number of the latest page. Each message from a page contains the page's number, so that messages from
    /// earlier pages can be ignored.
    qint64 pageNumber_ = 0;
    /// True if the loaded page has no scripts of its own. Then the next page without scripts replaces only its content,
    /// and the view doesn't turn blank in between.
    bool canReplaceContent_ = false;
    /// True if the latest page has already been loaded again after a crash.
    bool wasRecovered_ = false;
    /// The latest call of each JavaScript function (see CallFunction). These calls are repeated if the page is loaded
    /// again after a crash.
    std::vector<std::pair<QString, QByteArray>> latestCalls_;
    /// The control that had the keyboard focus before this view.
    QPointer<QWidget> previouslyFocused_;
    Connection onTheme_;
};

} // namespace Velmora
