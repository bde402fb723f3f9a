#include "Cases.h"
#include "Measure.h"
#include "appkit/Theme.h"
#include "dialogs/ExportFormController.h"
#include "dialogs/MoveFormController.h"
#include "lists/AssetListController.h"
#include "lists/BatchListController.h"
#include "lists/ReleaseListController.h"
#include "lists/SaleListController.h"
#include "lists/StatementListController.h"
#include "lists/TermListController.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macros.h"
#include "runtime/IPlatform.h"
#include "settings/Admin.h"
#include "shell/MainWindowController.h"
#include "support/TestWorld.h"
#include "support/WaitFor.h"

#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTest>

#include <numeric>

namespace Velmora {

namespace {

/// The main window with a long list. The benchmark fails if the list shows fewer than `minRecords`.
template <typename Pane>
class ListWindow {
public:
    ListWindow(UISection section, int minRecords) {
        Theme::Install();
        if (!Dbs::Loaded())
            OpenCatalogue();
        Dbs::Admin().SetActiveBatchID({});
        mainWindow_.Window().resize(1440, 900);
        mainWindow_.Window().show();
        mainWindow_.Activate();
        openFreeze_ = MeasureLongestFreeze([&] { return Open(this, section); });
        if (List().ItemCount() < minRecords)
            qFatal("The list shows only %d records", List().ItemCount());
    }

    /// Returns for how long opening the list has blocked the window.
    double GetOpenFreeze() const { return openFreeze_; }

    auto& List() { return *static_cast<Pane&>(*mainWindow_.CurrentPane()).List(); }

    QLineEdit& SearchField() { return *mainWindow_.Window().findChild<QLineEdit*>("searchField"); }

    double MeasureSearchFreeze(const QString& word) {
        return MeasureMedian(
            [&] {
                SearchField().clear();
                return MeasureLongestFreeze([&] { return TypeWord(this, word); });
            },
            3);
    }

    double MeasureSortFreeze() {
        return MeasureLongestFreeze([&] { return SortByEachColumn(this); });
    }

private:
    static Task<> Open(ListWindow* window, UISection section) {
        window->mainWindow_.GoToUISection(section);
        co_await WaitForList(window);
    }

    /// Waits until the list is complete and drawn.
    static Task<> WaitForList(ListWindow* window) {
        do
            co_await Delay(30);
        while (!window->List().IsComplete());
        co_await Delay(30);
    }

    static Task<> TypeWord(ListWindow* window, QString word) {
        for (const QChar letter : word) {
            QTest::keyClick(&window->SearchField(), letter.toLatin1());
            co_await Delay(60);
        }
        // The search starts only after a pause in typing.
        co_await Delay(1000);
        co_await WaitForList(window);
    }

    static Task<> SortByEachColumn(ListWindow* window) {
        QHeaderView& header = window->List().Table().Header();
        for (int column = 0; column < header.count(); ++column) {
            const QPoint position(header.sectionViewportPosition(column) + header.sectionSize(column) / 2,
                                  header.height() / 2);
            if (!header.viewport()->rect().contains(position))
                continue;
            QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, position);
            co_await WaitForList(window);
        }
    }

    MainWindowController mainWindow_;
    double openFreeze_ = 0;
};

struct AssetsWindow : ListWindow<AssetListController> {
    AssetsWindow() : ListWindow(UISection::Assets, 90'000) {}
};

struct SalesWindow : ListWindow<SaleListController> {
    SalesWindow() : ListWindow(UISection::Sales, 1'000'000) {}
};

struct KeywordsWindow : ListWindow<TermListController> {
    KeywordsWindow() : ListWindow(UISection::Terms, 0) {}
};

/// The list stays empty until the statistics of all keywords are calculated.
Task<> WaitForKeywords(KeywordsWindow* window) {
    while (window->List().ItemCount() < 20'000)
        co_await Delay(30);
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

/// Runs an action, and gives the preview a second to update.
Task<> RunAndWaitForPreview(std::function<void()> action) {
    action();
    co_await Delay(1000);
}

/// Deletes all releases in the list that the window shows.
Task<> DeleteReleases(MainWindowController* mainWindow) {
    auto& table = static_cast<ReleaseListController&>(*mainWindow->CurrentPane()).List()->Table();
    table.selectAll();
    static_cast<TestPlatform&>(Env::Platform()).answers = {true};
    QTest::keyClick(&table, Qt::Key_Delete);
    while (Dbs::Releases().Count() > 0 || table.model()->rowCount() > 0)
        co_await Delay(30);
}

} // namespace

QString MeasureSearchFreeze() {
    return FormatMs(AssetsWindow().MeasureSearchFreeze(QStringLiteral("harbour")));
}

QString MeasureSortFreeze() {
    return FormatMs(AssetsWindow().MeasureSortFreeze());
}

QString MeasureScrollFreeze() {
    AssetsWindow window;
    return FormatMs(MeasureMedian([&] { return MeasureLongestFreeze([&] { return Scroll(&window); }); }, 3));
}

QString MeasureReleaseDeletionFreeze() {
    Theme::Install();
    OpenCatalogue();
    MainWindowController mainWindow;
    mainWindow.Window().resize(1440, 900);
    mainWindow.Window().show();
    mainWindow.Activate();
    mainWindow.GoToUISection(UISection::Releases);
    return FormatMs(MeasureLongestFreeze([&] { return DeleteReleases(&mainWindow); }));
}

static Task<> DeleteBatch(NSVLTableView* table, QUuid id) {
    static_cast<TestPlatform&>(Env::Platform()).answers = {true};
    QTest::keyClick(table, Qt::Key_Delete);
    while (Dbs::Batches().ContainsKey(id))
        co_await Delay(30);
    // Wait until the list has been updated, too.
    co_await Delay(1000);
}

/// Deletes a batch with all assets of the catalogue. At least 2,000 of them have a review.
QString MeasureBatchDeletionFreeze() {
    ListWindow<BatchListController> window(UISection::Batches, 1);
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    for (const auto& asset : Dbs::Assets().AsList()) {
        const auto moved = std::make_shared<Asset>(*asset);
        moved->SetBatchID(batch->ID());
        Dbs::Assets().AddOrUpdate(moved, true);
        if (Dbs::Reviews().Count() < 2000) {
            const auto review = std::make_shared<Review>();
            review->Change([&](ReviewFields& f) { f.AssetIDs = {asset->ID()}; });
            Dbs::Reviews().AddOrUpdate(review);
        }
    }
    Dbs::Admin().SetActiveBatch(batch);
    WaitFor(Delay(3000));
    if (window.List().SelectedItem() != batch || !batch->AllowDelete())
        qFatal("The batch cannot be deleted");
    return FormatMs(MeasureLongestFreeze([&] { return DeleteBatch(&window.List().Table(), batch->ID()); }));
}

/// Deletes the first `count` batches of the list.
static Task<> DeleteBatches(NSVLTableView* table, int count) {
    std::vector<int> rows(count);
    std::iota(rows.begin(), rows.end(), 0);
    table->SelectRows(rows);
    const auto remainingCount = Dbs::Batches().Count() - count;
    static_cast<TestPlatform&>(Env::Platform()).answers = {true};
    QTest::keyClick(table, Qt::Key_Delete);
    while (table->model()->rowCount() > remainingCount)
        co_await Delay(5);
}

/// Deletes 200 batches with 20,000 assets.
QString MeasureBatchesDeletionFreeze() {
    ListWindow<BatchListController> window(UISection::Batches, 1000);
    auto* table = &window.List().Table();
    return MeasureFreezeAndGrowth([&] { return DeleteBatches(table, 50); }, [&] { return DeleteBatches(table, 200); });
}

/// Adds assets to the upload queue and removes them again, while a list shows them.
static Task<> QueueAndUnqueueAssets(SharedList<Asset> assets) {
    co_await AssetGrid::ExecQueueUpload(assets);
    if (!std::ranges::all_of(*assets, &Asset::IsInQueue))
        qFatal("Not all assets are queued");
    co_await AssetGrid::ExecUnqueueUpload(assets);
}

/// Queues 20,000 new assets, 100 of each batch.
QString MeasureQueueFreeze() {
    const AssetsWindow window;
    auto assets = Dbs::Assets().AsList();
    assets.resize(20'000);
    for (const auto& asset : assets) {
        asset->Batch()->Change([](BatchFields& f) { f.AssetCount = 0; });
        asset->Change([](AssetFields& f) {
            f.Status = AssetStatus::Ready;
            f.KRTID.clear();
            f.MasterID.clear();
            f.FileOrigPath = QCoreApplication::applicationFilePath();
        });
    }
    const auto quarter = MakeSharedList<Asset>({assets.begin(), assets.begin() + 5'000});
    const auto whole = MakeSharedList(std::move(assets));
    return MeasureFreezeAndGrowth([&] { return QueueAndUnqueueAssets(quarter); },
                                  [&] { return QueueAndUnqueueAssets(whole); });
}

/// Opens the dialog that moves assets. Waits until it lists the only batch to which these assets can be moved.
static Task<> OpenMoveDialog(SharedList<Asset> assets) {
    MoveFormController move(*assets);
    move.Window().show();
    const auto* targets = move.Window().findChild<NSVLTableView*>("batchGrid");
    while (targets->model()->rowCount() != 1)
        co_await Delay(5);
}

/// Opens the dialog that moves assets, for all assets of the catalogue. All batches on the portal are closed, so the
/// dialog offers only the last one, which isn't there yet.
QString MeasureMoveDialogFreeze() {
    const AssetsWindow window;
    for (const auto& batch : Dbs::Batches())
        if (batch->IsOnKRT())
            batch->Change([](BatchFields& f) { f.Status = BatchStatus::Closed; });
    const auto all = Dbs::Assets().AsList();
    const auto quarter = MakeSharedList<Asset>({all.end() - 25'000, all.end()});
    const auto whole = MakeSharedList(all);
    return MeasureFreezeAndGrowth([&] { return OpenMoveDialog(quarter); }, [&] { return OpenMoveDialog(whole); });
}

/// Confirms the dialog that moves assets, and waits until the list shows the assets in their new batch.
static Task<> MoveAll(std::optional<MoveFormController>* move, AssetGridVM* list) {
    const auto lastAsset = list->SelectedItems().back();
    const auto oldBatch = lastAsset->Batch();
    (*move)->Window().findChild<QPushButton*>("ok")->click();
    move->reset();
    while (lastAsset->Batch() == oldBatch || Macros::MoveAssets().HasActiveRun() || !list->IsComplete())
        co_await Delay(30);
    // Wait until the list has been updated, too.
    co_await Delay(2000);
}

/// Moves all assets of the catalogue to one batch. They are selected in their list, and not on the portal yet.
QString MeasureMoveFreeze() {
    AssetsWindow window;
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.ReadFromKRT({"lumbre_photo"}); });
    for (const auto& asset : Dbs::Assets().AsList())
        asset->Change([](AssetFields& f) {
            f.Type = AssetType::Photo;
            f.Status = AssetStatus::Ready;
            f.KRTID.clear();
            f.MasterID.clear();
        });
    window.List().Table().selectAll();
    WaitFor(Delay(2000));
    std::optional<MoveFormController> move(std::in_place, window.List().SelectedItems());
    move->Window().show();
    ProcessDueEvents();
    const double freeze = MeasureLongestFreeze([&] { return MoveAll(&move, &window.List()); });
    const auto moved = window.List().SelectedItems();
    if (moved.size() < 90'000
        || std::ranges::any_of(moved, [&](const auto& asset) { return asset->Batch() != moved.front()->Batch(); }))
        qFatal("They are not in one batch and selected");
    return FormatMs(freeze);
}

QString MeasureKeywordListFreeze() {
    KeywordsWindow window;
    const double fillFreeze = MeasureLongestFreeze([&] { return WaitForKeywords(&window); });
    return FormatMs(std::max({window.GetOpenFreeze(), fillFreeze, window.MeasureSearchFreeze(QStringLiteral("bridge")),
                              window.MeasureSortFreeze()}));
}

/// Opens the preview of the keyword that most assets have.
QString MeasureKeywordPageFreeze() {
    KeywordsWindow window;
    WaitFor(WaitForKeywords(&window));
    const auto mostUsedTerm =
        std::ranges::max(Dbs::Terms().AsList(), {}, [](const auto& term) { return term->Sales().UseCount(); });
    return FormatMs(
        MeasureLongestFreeze([&] { return RunAndWaitForPreview([&] { window.List().SelectItem(mostUsedTerm); }); }));
}

/// Deletes the first six statements of the list, with 100,000 sales.
static Task<> DeleteStatements(NSVLTableView* table) {
    table->SelectRows({0, 1, 2, 3, 4, 5});
    static_cast<TestPlatform&>(Env::Platform()).answers = {true};
    QTest::keyClick(table, Qt::Key_Delete);
    while (Dbs::Sales().Count() > 901'000)
        co_await Delay(30);
}

QString MeasureStatementDeletionFreeze() {
    ListWindow<StatementListController> window(UISection::Statements, 60);
    return FormatMs(MeasureLongestFreeze([&] { return DeleteStatements(&window.List().Table()); }));
}

QString MeasureSalesOpenFreeze() {
    return FormatMs(SalesWindow().GetOpenFreeze());
}

QString MeasureSalesSearchFreeze() {
    return FormatMs(SalesWindow().MeasureSearchFreeze(QStringLiteral("lumbre")));
}

QString MeasureSalesSortFreeze() {
    return FormatMs(SalesWindow().MeasureSortFreeze());
}

/// Selects all sales, and then a single one.
QString MeasureSalesSelectFreeze() {
    SalesWindow window;
    auto& table = window.List().Table();
    const double all = MeasureLongestFreeze([&] { return RunAndWaitForPreview([&] { table.selectAll(); }); });
    return FormatMs(
        std::max(all, MeasureLongestFreeze([&] { return RunAndWaitForPreview([&] { table.SelectRow(0); }); })));
}

static Task<> CopySelected(SaleGridVM* list, TestPlatform* platform) {
    list->RunIfAllowed(SaleGridCommand::Copy);
    while (platform->clipboard.isEmpty())
        co_await Delay(5);
}

static Task<> ExportSelected(SaleGridVM* list, TestPlatform* platform) {
    list->RunIfAllowed(SaleGridCommand::Export);
    ExportFormController dialog(platform->itemsToExport);
    dialog.Window().show();
    dialog.Window().findChild<QPushButton*>("ok")->click();
    while (dialog.Window().isVisible())
        co_await Delay(5);
}

/// Copies all sales to the clipboard, and exports them to a file.
QString MeasureSalesCopyAndExportFreeze() {
    SalesWindow window;
    auto* platform = static_cast<TestPlatform*>(&Env::Platform());
    const QTemporaryDir folder;
    platform->exportPath = folder.filePath("sales.csv");
    window.List().Table().selectAll();
    WaitFor(Delay(1000));
    const double copy = MeasureLongestFreeze([&] { return CopySelected(&window.List(), platform); });
    return FormatMs(std::max(copy, MeasureLongestFreeze([&] { return ExportSelected(&window.List(), platform); })));
}

/// Selects every nth row, repaints the list, sorts it by each column and selects all rows. Users get such a selection
/// when they search, press Select All and clear the search.
template <typename Window>
static double MeasureScatteredSelection(int distance) {
    Window window;
    auto& table = window.List().Table();
    std::vector<int> rows;
    for (int row = 0; row < window.List().ItemCount(); row += distance)
        rows.push_back(row);
    table.SelectRows(rows);
    WaitFor(Delay(1000));
    const double repaint =
        MeasureLongestFreeze([&] { return RunAndWaitForPreview([&] { table.viewport()->update(); }); });
    const double sort = window.MeasureSortFreeze();
    const double all = MeasureLongestFreeze([&] { return RunAndWaitForPreview([&] { table.selectAll(); }); });
    qInfo("%d pieces: repaint %.1f ms, sort %.1f ms, all %.1f ms", int(rows.size()), repaint, sort, all);
    return std::max({repaint, sort, all});
}

QString MeasureScatteredSelectionFreeze() {
    const double assets = MeasureScatteredSelection<AssetsWindow>(3);
    return FormatMs(std::max(assets, MeasureScatteredSelection<SalesWindow>(20)));
}

} // namespace Velmora
