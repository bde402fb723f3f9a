#include "Cases.h"
#include "Measure.h"
#include "appkit/Theme.h"
#include "previews/PreviewMode.h"
#include "previews/SaleStats.h"
#include "previews/WebView.h"
#include "previews/WebViews.h"
#include "shell/MainWindowController.h"
#include "shell/NSVLViewController.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

WebView& ChartView() {
    return WebViews::Instance()->View(WebViews::Charts);
}

/// The main window on the statistics, one click away from the charts of all sales.
class ChartsWindow {
public:
    ChartsWindow() {
        Theme::Install();
        main_.MakeWebViews();
        OpenCatalogue();
        main_.Window().resize(1440, 900);
        main_.Window().show();
        main_.Activate();
        main_.GoToUISection(UISection::Stats);
        Await(Delay(1000));
    }

    /// Ends when the page has drawn them.
    Task<> ShowCharts() {
        ChartView().page()->runJavaScript("delete document.body?.dataset.state");
        main_.Pane()->SetPreviewMode(PreviewMode::StatsCharts);
        const auto state = std::make_shared<QString>();
        while (*state != "charts") {
            ChartView().page()->runJavaScript("document.body?.dataset.state",
                                              [state](const QVariant& value) { *state = value.toString(); });
            co_await Delay(10);
        }
    }

    void LeaveCharts() {
        main_.Pane()->SetPreviewMode(PreviewMode::StatsUploads);
        Await(Delay(500));
    }

private:
    MainWindowController main_;
};

/// As the page itself measures it.
double ParsingTime(const QByteArray& json) {
    double milliseconds = -1;
    const Connection onTold = ChartView().Message.connect([&](const QString& text) { milliseconds = text.toDouble(); });
    ChartView().page()->runJavaScript("function parseOnly(json) { const start = performance.now(); JSON.parse(json);"
                                      "app.event_(String(performance.now() - start)); }");
    ChartView().Call("parseOnly", json);
    RunUntil([&] { return milliseconds >= 0; }, 60);
    return milliseconds;
}

} // namespace

QString ChartsTime() {
    ChartsWindow window;
    const double drawn = Median(
        [&] {
            window.LeaveCharts();
            return TimeOf([&] { Await(window.ShowCharts()); });
        },
        3);
    const QByteArray json = Await(SaleStats::Create(ViewSectionID::Stats, {.allAssets = true}));
    return Compared(drawn, "only parsing their JSON", Median([&] { return ParsingTime(json); }, 3));
}

QString ChartsHold() {
    ChartsWindow window;
    return AsText(Median(
        [&] {
            window.LeaveCharts();
            return LongestHold([&] { return window.ShowCharts(); });
        },
        3));
}

} // namespace Velmora
