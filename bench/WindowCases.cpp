#include "Cases.h"
#include "Measure.h"
#include "appkit/NSSearchField.h"
#include "appkit/Theme.h"
#include "lists/AssetListController.h"
#include "lists/ReleaseListController.h"
#include "runtime/Admin.h"
#include "shell/MainWindowController.h"
#include "support/TestWorld.h"

#include <QScrollBar>
#include <QTest>

namespace Velmora {

namespace {

/// The main window with the list of all assets.
class AssetsWindow {
public:
    AssetsWindow() {
        Theme::Install();
        OpenCatalogue();
        Dbs::Admin().SetActiveBatchID({});
        main_.Window().resize(1440, 900);
        main_.Window().show();
        main_.Activate();
        main_.GoToUISection(UISection::Assets);
        RunUntil([&] { return List().IsComplete(); });
        // Some are hidden by the filters.
        if (List().ItemCount() < 90'000)
            qFatal("The list shows only %d assets", List().ItemCount());
    }

    AssetGridVM& List() { return *static_cast<AssetListController&>(*main_.Pane()).List(); }

    NSSearchField& SearchField() { return *main_.Window().findChild<NSSearchField*>(); }

    /// Lets the window work until the list is whole and drawn.
    static Task<> Settle(AssetsWindow* window) {
        do
            co_await Delay(30);
        while (!window->List().IsComplete());
        co_await Delay(30);
    }

private:
    MainWindowController main_;
};

Task<> TypeWord(AssetsWindow* window, QString word) {
    for (const QChar letter : word) {
        QTest::keyClick(&window->SearchField(), letter.toLatin1());
        co_await Delay(60);
    }
    // The field waits for a pause.
    co_await Delay(1000);
    co_await AssetsWindow::Settle(window);
}

Task<> SortByEachColumn(AssetsWindow* window) {
    QHeaderView& header = window->List().Table().Header();
    for (int column = 0; column < header.count(); ++column) {
        const QPoint place(header.sectionViewportPosition(column) + header.sectionSize(column) / 2,
                           header.height() / 2);
        if (!header.viewport()->rect().contains(place))
            continue;
        QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, place);
        co_await AssetsWindow::Settle(window);
    }
}

Task<> Scroll(AssetsWindow* window) {
    QScrollBar& bar = *window->List().Table().verticalScrollBar();
    for (int i = 0; i <= 100; ++i) {
        bar.setValue(bar.maximum() / 100 * i);
        co_await Delay(10);
    }
    for (int i = 0; i < 100; ++i) {
        bar.triggerAction(QAbstractSlider::SliderPageStepSub);
        co_await Delay(10);
    }
}

/// Deletes all releases of the list that the window shows.
Task<> DeleteReleases(MainWindowController* main) {
    auto& table = static_cast<ReleaseListController&>(*main->Pane()).List()->Table();
    table.selectAll();
    static_cast<TestPlatform&>(Env::Platform()).answers = {true};
    QTest::keyClick(&table, Qt::Key_Delete);
    while (Dbs::Releases().Count() > 0 || table.model()->rowCount() > 0)
        co_await Delay(30);
}

} // namespace

QString SearchHold() {
    AssetsWindow window;
    return AsText(Median(
        [&] {
            window.SearchField().clear();
            return LongestHold([&] { return TypeWord(&window, "harbour"); });
        },
        3));
}

QString SortHold() {
    AssetsWindow window;
    return AsText(LongestHold([&] { return SortByEachColumn(&window); }));
}

QString ScrollHold() {
    AssetsWindow window;
    return AsText(Median([&] { return LongestHold([&] { return Scroll(&window); }); }, 3));
}

QString ReleaseDeletionHold() {
    Theme::Install();
    OpenCatalogue();
    MainWindowController main;
    main.Window().resize(1440, 900);
    main.Window().show();
    main.Activate();
    main.GoToUISection(UISection::Releases);
    return AsText(LongestHold([&] { return DeleteReleases(&main); }));
}

} // namespace Velmora
