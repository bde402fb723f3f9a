/*
 * Borrows a shared web view by making it a child of this widget, and gives it back on unloading.
 * Pages and script calls go from the view-model to the view, and its events come back through
 * connections that exist only while the pane is loaded. The page's HTML is also kept here, because
 * the link policy checks file links against it.
 */
#include "previews/WebViewHost.h"

#include "previews/WebView.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"

namespace Velmora {

WebViewHost::WebViewHost(WebViews::Kind kind, QWidget* parent)
    : QWidget(parent), kind_(kind), cover_(new QWidget(this)) {
    cover_->setBackgroundRole(QPalette::Base);
    cover_->setAutoFillBackground(true);
}

WebView* WebViewHost::View() const {
    WebView* view = WebViews::Instance() ? &WebViews::Instance()->View(kind_) : nullptr;
    // The parent shows who has the view now. Once another pane has taken it, this one gets null
    // and leaves the view alone.
    return view && view->parentWidget() == this ? view : nullptr;
}

void WebViewHost::OnLoad() {
    connections_.emplace_back(policy_.ActionClicked.connect([this](const QString& action) { Navigating(action); }));
    if (!WebViews::Instance())
        return;
    WebView& view = WebViews::Instance()->View(kind_);
    view.setParent(this);
    // If the pane isn't visible yet, its final size isn't known. Then resizeEvent sets the size of the view later.
    if (isVisible())
        view.setGeometry(rect());
    // Qt hides a widget when its parent changes, so the view must be shown again.
    view.show();
    ClearPage();
    connections_.emplace_back(view.Loaded.connect([this] {
        InsertIntoTabOrder();
        OnLoadCompleted();
    }));
    connections_.emplace_back(view.Painted.connect([this] {
        isPainted_ = true;
        cover_->hide();
    }));
    // Report only the errors of pages here. The charts have their own web view, and send their errors to
    // OnBrowserScriptEvent.
    if (kind_ == WebViews::Pages)
        connections_.emplace_back(view.Failed.connect(
            [](const QString& error) { VL::ReportAppEvent(AppEvent::PreviewFailed, nullptr, error); }));
    connections_.emplace_back(
        view.MessageReceived.connect([this](const QString& message) { OnBrowserScriptEvent(message); }));
    connections_.emplace_back(
        view.LinkClicked.connect([this](const QString& link) { policy_.DecidePolicyForNavigation(link, html_); }));
}

void WebViewHost::InsertIntoTabOrder() {
    QWidget* previous = previousInFocusChain();
    // Skip widgets that Tab can't reach, and those inside this pane, including the view itself.
    // The search ends at this widget if it finds no other.
    while (previous != this && (!(previous->focusPolicy() & Qt::TabFocus) || isAncestorOf(previous)))
        previous = previous->previousInFocusChain();
    if (WebView* view = View())
        setTabOrder(previous, view);
}

void WebViewHost::OnUnload() {
    // Disconnect first, so that nothing the view raises while it is handed back reaches this pane.
    connections_.clear();
    if (View())
        WebViews::Instance()->TakeViewFromPaneAndHide(kind_);
}

void WebViewHost::ClearPage() {
    OnLoadStarted();
    html_.clear();
    isPainted_ = false;
    if (WebView* view = View())
        view->ClearPage();
    cover_->show();
    // The view became a child after the cover and would lie on top of it.
    cover_->raise();
}

void WebViewHost::NavigateToString(const QString& html) {
    OnLoadStarted();
    // The cover isn't shown here, so an earlier page of this pane can stay visible until the new
    // one is painted.
    html_ = html;
    isPainted_ = false;
    if (WebView* view = View())
        view->ShowPage(html);
}

void WebViewHost::SendInvokeScript(const QString& function, const QByteArray& argument) {
    if (WebView* view = View())
        view->CallFunction(function, argument);
}

void WebViewHost::resizeEvent(QResizeEvent*) {
    cover_->setGeometry(rect());
    if (WebView* view = View())
        view->setGeometry(rect());
}

} // namespace Velmora
