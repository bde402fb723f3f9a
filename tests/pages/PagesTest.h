#pragma once

#include "appkit/NSVLTableView.h"
#include "desktop/DesktopTest.h"
#include "previews/WebView.h"
#include "previews/WebViewHost.h"
#include "shell/MainWindowController.h"

namespace Velmora {

/// Tests pages in the main window, with the real web engine. An error in a page's scripts makes the test fail.
class PagesTest : public DesktopTest {
public:
    static QVariant Evaluate(const QString& script, WebViews::Kind kind = WebViews::Pages);

protected:
    /// The segments above the preview of the asset list.
    enum Segment { InformationSegment, StatisticsSegment, ChartsSegment, EditSegment };

    PagesTest();
    ~PagesTest() override;

    /// Opens a section and returns its pane.
    QWidget& OpenSection(UISection section);
    QWidget& Pane();

    NSVLTableView& List() { return Find<NSVLTableView>(Pane(), "grid"); }

    /// Clicks a segment above the preview. They are numbered from the left, beginning with 0.
    void ChooseMode(int segment);

    static WebView& View(WebViews::Kind kind = WebViews::Pages) { return WebViews::Instance()->View(kind); }

    /// Opens each dialog of the program in turn, and passes its window to `check`.
    static void OpenEachDialog(const std::function<void(QWidget& window)>& check);

    WebViewHost& Host(WebViews::Kind kind = WebViews::Pages);

    /// Waits until the latest page has been painted and the condition, a JavaScript expression, is true there.
    bool WaitForCondition(const QString& condition, WebViews::Kind kind = WebViews::Pages);
    /// Waits until this text is visible on the page.
    bool WaitForText(const QString& text);

    /// Returns the texts whose contrast with their background is less than 4.5:1. Texts inside charts are included.
    static std::string FindLowContrastTexts(WebViews::Kind kind = WebViews::Pages);

    /// Clicks the first element that matches the CSS selector.
    static void Click(const QString& selector);

    MainWindowController window_;
    QStringList scriptErrors_;

private:
    std::vector<Connection> onFailed_;
};

} // namespace Velmora
