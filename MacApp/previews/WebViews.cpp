#include "previews/WebViews.h"

#include "previews/PageScheme.h"
#include "previews/Preview.h"
#include "previews/WebView.h"
#include "settings/ViewSections.h"

#include <QGuiApplication>
#include <QLoggingCategory>
#include <QWebEngineProfile>
#include <QWebEngineSettings>

#include <unistd.h>

namespace Velmora {

namespace {

WebViews* instance = nullptr;

void PrepareEngine() {
    // Keep the web engine from printing its graphics settings at each start.
    QLoggingCategory::setFilterRules(QStringLiteral("qt.webenginecontext.info=false"));
    // As root, the web engine can only start without its sandbox.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // Without this variable, screen readers find no text in the pages. It doesn't slow the pages down for other users:
    // the web engine prepares the texts only while a screen reader is running.
    qputenv("QTWEBENGINE_ENABLE_LINUX_ACCESSIBILITY", "1");
    if (QGuiApplication::platformName() == "offscreen") {
        qputenv("QT_QUICK_BACKEND", "software");
        qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--disable-gpu");
    }
    PageScheme::Register();
}

} // namespace

WebViews::WebViews(QWidget& window) : hiddenParent_(new QWidget(&window)) {
    hiddenParent_->hide();
    PrepareEngine();
    scheme_ = std::make_unique<PageScheme>();
    // A profile without a name stores nothing on the disk.
    profile_ = std::make_unique<QWebEngineProfile>();
    profile_->installUrlSchemeHandler(PageScheme::Name, scheme_.get());
    profile_->settings()->setAttribute(QWebEngineSettings::ErrorPageEnabled, false);
    profile_->settings()->setAttribute(QWebEngineSettings::NavigateOnDropEnabled, false);
    views_ = {new WebView(QStringLiteral("webViewInfo"), *profile_, *scheme_, hiddenParent_),
              new WebView(QStringLiteral("webViewStats"), *profile_, *scheme_, hiddenParent_)};
    // Show an empty page, so that the processes of the web views start while the catalogue is being loaded.
    for (WebView* view : views_)
        view->ShowPage(Preview::WrapInHtmlBody({}, {}, ViewSectionID::Batches, PreviewSizeID::InfoSingle));
    instance = this;
}

WebViews::~WebViews() {
    instance = nullptr;
    // Web views must be deleted before their profile.
    for (WebView* view : views_)
        delete view;
    delete hiddenParent_;
}

WebViews* WebViews::Instance() {
    return instance;
}

void WebViews::TakeViewFromPaneAndHide(Kind kind) {
    views_[kind]->ClearPage();
    views_[kind]->setParent(hiddenParent_);
}

} // namespace Velmora
