#pragma once

#include <QWidget>

#include <array>
#include <memory>

class QWebEngineProfile;

namespace Velmora {

class PageScheme;
class WebView;

/// The two views of the web engine that a window has, and lends to the pane in front. Each takes long to make, and the
/// first one put into a window that is shown makes the window anew; so they are made once, before it is shown.
class WebViews {
public:
    enum Kind { Pages, Charts };

    explicit WebViews(QWidget& window);
    ~WebViews();

    /// None while no window has any: panes then show no pages.
    static WebViews* Instance();

    WebView& View(Kind kind) const { return *views_[kind]; }

    /// Puts a view back to where it waits, out of sight.
    void ReturnView(Kind kind);

private:
    QWidget* hiddenParent_;
    std::unique_ptr<PageScheme> scheme_;
    std::unique_ptr<QWebEngineProfile> profile_;
    std::array<WebView*, 2> views_ = {};
};

} // namespace Velmora
