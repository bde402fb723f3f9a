#pragma once

#include "previews/NSVLWebPolicyDelegate.h"
#include "previews/WebBrowserVM.h"
#include "previews/WebViews.h"

namespace Velmora {

/// The place of a web view in a pane, and its adapter. While it is loaded it borrows one of the window's views, and
/// keeps it covered until a page of its own is painted there.
class WebViewHost final : public QWidget, public WebBrowserVM {
public:
    explicit WebViewHost(WebViews::Kind kind, QWidget* parent = nullptr);

    ~WebViewHost() override { Unload(); }

    /// The latest page, whether or not there is a view to show it.
    const QString& GetPageHTML() const { return html_; }

    /// Whether the user sees that page.
    bool IsPainted() const { return isPainted_; }

    void NavigateToString(const QString& html) override;
    void ClearPage() override;

    void SetVisible(bool visible) override { setVisible(visible); }

private:
    void OnLoad() override;
    void OnUnload() override;
    void SendInvokeScript(const QString& function, const QByteArray& argument) override;
    void resizeEvent(QResizeEvent* event) override;

    /// None while it has borrowed none.
    WebView* View() const;
    /// A borrowed view keeps the place in the order that it had elsewhere, and the engine may make its widget anew.
    void InsertIntoTabOrder();

    const WebViews::Kind kind_;
    QWidget* cover_;
    QString html_;
    bool isPainted_ = false;
    NSVLWebPolicyDelegate policy_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
