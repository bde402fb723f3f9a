#pragma once

#include "appkit/NSVLTableView.h"
#include "desktop/DesktopTest.h"
#include "previews/WebView.h"
#include "previews/WebViewHost.h"
#include "shell/MainWindowController.h"

namespace Velmora {

/// A test of the main window with the real web engine in it. Any error of a page's script fails it.
class PagesTest : public DesktopTest {
public:
    static QVariant Evaluate(const QString& script, WebViews::Kind kind = WebViews::Pages);

protected:
    PagesTest();
    ~PagesTest() override;

    /// Goes to a section and returns its pane.
    QWidget& OpenSection(UISection section);
    QWidget& Pane();

    NSVLTableView& List() { return Find<NSVLTableView>(Pane(), "grid"); }

    /// Clicks a segment above the preview.
    void ChooseMode(int segment);

    static WebView& View(WebViews::Kind kind = WebViews::Pages) { return WebViews::Instance()->View(kind); }

    /// Shows each dialog of the program, one after the other.
    static void OpenEachDialog(const std::function<void(QWidget& window)>& check);

    WebViewHost& Host(WebViews::Kind kind = WebViews::Pages);

    /// Waits until the latest page is painted and the script gives true in it.
    bool WaitForCondition(const QString& condition, WebViews::Kind kind = WebViews::Pages);
    /// Waits until the user reads this text on the page.
    bool WaitForText(const QString& text);

    /// The texts of the page that have less than 4.5:1 against their ground, those drawn by charts included.
    static std::string FindLowContrastTexts(WebViews::Kind kind = WebViews::Pages);

    /// With the mouse, on the first element that the selector finds.
    static void Click(const QString& selector);

    MainWindowController window_;
    QStringList scriptErrors_;

private:
    std::vector<Connection> onFailed_;
};

} // namespace Velmora
