#pragma once

#include "base/Event.h"

#include <QWebEngineView>

class QWebEngineProfile;

namespace Velmora {

class PageScheme;

/// A view of the web engine that shows the program's own pages and can go nowhere else. resources/pages/bridge.js is
/// its other half, inside every page. When the engine's process dies, it shows its page again.
class WebView final : public QWebEngineView {
    Q_OBJECT

public:
    WebView(const QString& name, QWebEngineProfile& profile, PageScheme& scheme, QWidget* parent);

    // Of the latest page alone. None is raised from inside the engine, so listeners may open dialogs.

    /// The page's functions can be called.
    Event<> Loaded;
    Event<> Painted;
    Event<QString> LinkClicked;
    /// What its script passed to `app.event_`.
    Event<QString> MessageReceived;
    /// An error of its script, or something that it was not allowed to load.
    Event<QString> Failed;

    void ShowPage(const QString& html);

    /// The menu's Copy and Select All.
    Q_INVOKABLE void copy() { triggerPageAction(QWebEnginePage::Copy); }

    Q_INVOKABLE void selectAll() { triggerPageAction(QWebEnginePage::SelectAll); }

    /// Calls a global function of the page with a text. Calls arrive in their order.
    void CallFunction(const QString& function, const QByteArray& argument);

    /// Lets go of the page's data, and hears no more of it.
    void ClearPage();

private:
    class Page;

    void LoadPage();
    void OnBridgeMessage(const QString& message);
    void CallBridge(const QString& function, const QByteArray& argument);
    /// Tells screen readers which control of the page has the focus. When the view gets the focus, the engine tells
    /// them of the whole page at most.
    void ReportFocus();
    void ShowTheme();
    void OnProcessTerminated();

    PageScheme& scheme_;
    QString html_;
    /// Goes to the page and comes back with all that it says.
    qint64 pageNumber_ = 0;
    /// The document that is there has no scripts of its own, so the next such page can take its place inside it.
    bool canReplaceContent_ = false;
    bool wasRecovered_ = false;
    /// The latest argument of each function, for a page that has to be shown again.
    std::vector<std::pair<QString, QByteArray>> latestCalls_;
    Connection onTheme_;
};

} // namespace Velmora
