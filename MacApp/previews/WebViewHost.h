#pragma once

#include "previews/NSVLWebPolicyDelegate.h"
#include "previews/WebBrowserVM.h"
#include "previews/WebViews.h"

namespace Velmora {

/// Shows web pages in a pane, and connects them with a view-model. All panes share the web views of WebViews, so this
/// widget borrows one of them between Load and Unload. Until this pane's first page has appeared, a blank cover hides
/// the page of the previous pane.
class WebViewHost final : public QWidget, public WebBrowserVM {
public:
    explicit WebViewHost(WebViews::Kind kind, QWidget* parent = nullptr);

    ~WebViewHost() override { Unload(); }

    /// Returns the HTML of the latest page, even if there is no web view to show it.
    const QString& GetPageHTML() const { return html_; }

    /// True if the latest page has appeared on the screen.
    bool IsPainted() const { return isPainted_; }

    void NavigateToString(const QString& html) override;
    void ClearPage() override;

    void SetVisible(bool visible) override { setVisible(visible); }

private:
    void OnLoad() override;
    void OnUnload() override;
    void SendInvokeScript(const QString& function, const QByteArray& argument) override;
    void resizeEvent(QResizeEvent* event) override;

    /// Returns the borrowed web view, or null if there is none.
    WebView* View() const;
    /// Gives the web view this widget's place in the tab order, instead of the place that the view had in the previous
    /// pane. Call this for each loaded page, because the web engine may have replaced the view's inner widget.
    void InsertIntoTabOrder();

    const WebViews::Kind kind_;
    QWidget* cover_;
    QString html_;
    bool isPainted_ = false;
    NSVLWebPolicyDelegate policy_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
