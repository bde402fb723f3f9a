#pragma once

#include <QWidget>

#include <array>
#include <memory>

class QWebEngineProfile;

namespace Velmora {

class PageScheme;
class WebView;

/// The two web views of the main window. The visible pane borrows them. They are created once, before the window is
/// shown: creating a web view takes long, and Qt would have to recreate a visible window to add the first one.
class WebViews {
public:
    enum Kind { Pages, Charts };

    explicit WebViews(QWidget& window);
    ~WebViews();

    /// Returns null if no web views were created, as in most tests. Panes then show no pages.
    static WebViews* Instance();

    WebView& View(Kind kind) const { return *views_[kind]; }

    /// Takes a web view back from its pane, and keeps it hidden until another pane needs it.
    void TakeViewFromPaneAndHide(Kind kind);

private:
    QWidget* hiddenParent_;
    std::unique_ptr<PageScheme> scheme_;
    std::unique_ptr<QWebEngineProfile> profile_;
    std::array<WebView*, 2> views_ = {};
};

} // namespace Velmora
