/*
 * Measures how long the statistics page takes to show its charts, and how long the window freezes
 * meanwhile. Both benchmarks leave the charts before each run, outside the timed part, and then
 * time ShowCharts, which polls a state that the page sets on its body. The drawing time is
 * compared with the time that the page's own script needs just to parse the same kind of data.
 */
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

WebView& GetChartView() {
    return WebViews::Instance()->View(WebViews::Charts);
}

/// The main window with the section "Statistics". ShowCharts opens its page with the charts of all sales.
class ChartsWindow {
public:
    ChartsWindow() {
        Theme::Install();
        mainWindow_.MakeWebViews();
        OpenCatalogue();
        mainWindow_.Window().resize(1440, 900);
        mainWindow_.Window().show();
        mainWindow_.Activate();
        mainWindow_.GoToUISection(UISection::Stats);
        WaitFor(Delay(1000));
    }

    /// Finishes when the page has drawn the charts.
    Task<> ShowCharts() {
        // Without this, the state left by the previous run would end the loop before the new
        // charts are drawn.
        GetChartView().page()->runJavaScript("delete document.body?.dataset.state");
        mainWindow_.CurrentPane()->SetPreviewMode(PreviewMode::StatsCharts);
        // The state is shared with the callbacks because one of them can still arrive after this
        // coroutine has finished.
        const auto state = std::make_shared<QString>();
        while (*state != "charts") {
            GetChartView().page()->runJavaScript("document.body?.dataset.state",
                                                 [state](const QVariant& value) { *state = value.toString(); });
            // The pause lets the event loop deliver the answer. It also limits the precision of
            // the result to about 10 ms.
            co_await Delay(10);
        }
    }

    void LeaveCharts() {
        mainWindow_.CurrentPane()->SetPreviewMode(PreviewMode::StatsUploads);
        WaitFor(Delay(500));
    }

private:
    MainWindowController mainWindow_;
};

/// Returns how long the web page takes to parse the JSON text, as measured by its own script.
double MeasureParsing(const QByteArray& json) {
    // Negative means that no result has arrived yet. Zero can't serve for this, since a short
    // parse may measure as 0.
    double milliseconds = -1;
    const Connection onMessage =
        GetChartView().MessageReceived.connect([&](const QString& text) { milliseconds = text.toDouble(); });
    GetChartView().page()->runJavaScript("function parseOnly(json) { const start = performance.now(); JSON.parse(json);"
                                         "app.event_(String(performance.now() - start)); }");
    GetChartView().CallFunction("parseOnly", json);
    RunUntil([&] { return milliseconds >= 0; }, 60);
    return milliseconds;
}

} // namespace

QString MeasureCharts() {
    ChartsWindow window;
    const double drawTime = MeasureMedian(
        [&] {
            window.LeaveCharts();
            return MeasureMs([&] { WaitFor(window.ShowCharts()); });
        },
        3);
    const QByteArray json = WaitFor(SaleStats::Create(ViewSectionID::Stats, {.allAssets = true}));
    return FormatComparison(drawTime, "only parsing their JSON",
                            MeasureMedian([&] { return MeasureParsing(json); }, 3));
}

QString MeasureChartsFreeze() {
    ChartsWindow window;
    return FormatMs(MeasureMedian(
        [&] {
            // The charts must be left first, or ShowCharts would have no change of mode to
            // measure.
            window.LeaveCharts();
            return MeasureLongestFreeze([&] { return window.ShowCharts(); });
        },
        3));
}

} // namespace Velmora
