/*
 * Measures how soon the preview page follows a change of the selection, and how long such changes
 * block the main thread. Each case builds a real main window, goes to the list of assets, and
 * gives the first rows pictures. It then presses keys or clicks buttons, and the signals of the
 * web view tell when the page has been loaded and painted.
 */
#include "Cases.h"
#include "Measure.h"
#include "agency/Sales.h"
#include "appkit/Theme.h"
#include "lists/AssetListController.h"
#include "previews/WebView.h"
#include "support/TestWorld.h"

#include <QAbstractButton>
#include <QTest>

namespace Velmora {

namespace {

/// The main window with its web engine and the list of all assets. Only the first assets have pictures.
class PreviewWindow {
public:
    static constexpr int AssetsWithPictures = 150;

    PreviewWindow() {
        Theme::Install();
        // As in the program, create the web views before the catalogue is loaded. They start other processes, and after
        // such a fork the first write to each page of memory is slow.
        mainWindow_.MakeWebViews();
        OpenCatalogue();
        WaitFor(Dbs::Sales().AggregateAssetSales());
        Dbs::Admin().SetActiveBatchID({});
        mainWindow_.Window().resize(1440, 900);
        mainWindow_.Window().show();
        mainWindow_.Activate();
        mainWindow_.GoToUISection(UISection::Assets);
        RunUntil([&] { return List().IsComplete() && IsPainted(); }, 120);
        MakePictures();
    }

    // The cast isn't checked, so this may only be called while the section of the assets is open.
    // The constructor goes there before its first call.
    AssetGridVM& List() { return *static_cast<AssetListController&>(*mainWindow_.CurrentPane()).List(); }

    bool IsPainted() { return static_cast<WebViewHost*>(Find("previewPage"))->IsPainted(); }

    void Press(Qt::Key key) { QTest::keyClick(&List().Table(), key); }

    // Uses the mode's number as an index, so the buttons must be in the same order as the values
    // of PreviewMode.
    void ChooseMode(PreviewMode mode) { Find("mode")->findChildren<QAbstractButton*>().at(int(mode))->click(); }

    /// Runs an action, and waits until the page that it opens is on the screen.
    static Task<> RunUntilPainted(std::function<void()> action) {
        // Connect before running the action, or a page that is painted at once would be missed and
        // the loop would never end. The flag is checked about once per millisecond, which limits
        // the precision of the paint times.
        bool isPainted = false;
        const Connection onPainted =
            WebViews::Instance()->View(WebViews::Pages).Painted.connect([&] { isPainted = true; });
        action();
        while (!isPainted)
            co_await Delay(1);
    }

private:
    QWidget* Find(const char* name) { return mainWindow_.CurrentPane()->View()->findChild<QWidget*>(name); }

    void MakePictures() {
        QImage picture(800, 533, QImage::Format_RGB32);
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                picture.setPixel(x, y, qRgb(x / 4, y / 3, x * y % 64));
        // Going upwards leaves row 0 selected, so the key press below opens row 1. The cases
        // continue from there: 31 presses reach row 32, and 100 presses reach row 101. Both stay
        // within the 150 rows that have pictures.
        for (int row = AssetsWithPictures - 1; row >= 0; --row) {
            List().Table().SelectRow(row);
            for (const auto& [size, width] : {std::pair(ImgSize::Large, 800), {ImgSize::Small, 300}}) {
                QDir().mkpath(Img::GetFilePathForImgSize(size));
                picture.scaledToWidth(width).save(List().SelectedItem()->GetImagePath(size));
            }
        }
        WaitFor(RunUntilPainted([&] { Press(Qt::Key_Down); }));
    }

    MainWindowController mainWindow_;
};

Task<> HoldArrowKey(PreviewWindow* window) {
    for (int i = 0; i < 100; ++i) {
        window->Press(Qt::Key_Down);
        // Doesn't wait for the page to be painted, just as a held key doesn't. New selections can
        // thus arrive while an earlier page is still loading.
        co_await Delay(30);
    }
}

} // namespace

QString MeasurePreview() {
    PreviewWindow window;
    QElapsedTimer timer;
    std::vector<double> loadTimes;
    const Connection onLoaded = WebViews::Instance()->View(WebViews::Pages).Loaded.connect([&] {
        // The timer restarts before each key press, so this is the time from the latest press
        // until its page is loaded. Painting is measured separately, by the time that the whole
        // step takes.
        loadTimes.push_back(double(timer.nsecsElapsed()) / 1e6);
    });
    const auto showNext = [&] {
        timer.start();
        WaitFor(PreviewWindow::RunUntilPainted([&] { window.Press(Qt::Key_Down); }));
    };
    const double paintTime = MeasureMedian([&] { return MeasureMs(showNext); }, 31);
    std::ranges::sort(loadTimes);
    return QStringLiteral("%1 with its picture (on the screen after %2)")
        .arg(FormatMs(loadTimes[loadTimes.size() / 2]), FormatMs(paintTime));
}

QString MeasurePreviewFreeze() {
    PreviewWindow window;
    const auto measureFreeze = [](const std::function<void()>& action) {
        return MeasureLongestFreeze([&] { return PreviewWindow::RunUntilPainted(action); });
    };
    const double arrow = MeasureLongestFreeze([&] { return HoldArrowKey(&window); });
    // The order matters: the statistics below are those of the selection that is made here.
    const double all = measureFreeze([&] { window.List().Table().selectAll(); });
    const double statistics = measureFreeze([&] { window.ChooseMode(PreviewMode::Stats); });
    return QStringLiteral("%1 (arrow key %2, all selected %3, their statistics %4)")
        .arg(FormatMs(std::max({arrow, all, statistics})), FormatMs(arrow), FormatMs(all), FormatMs(statistics));
}

} // namespace Velmora
