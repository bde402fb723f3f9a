#include "appkit/NSPopUpButton.h"
#include "appkit/NSSearchField.h"
#include "appkit/NSToolbar.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "desktop/ListsTest.h"
#include "desktop/Menus.h"
#include "lists/GridCellDelegate.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/NSVLViewController.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"

#include <QAccessible>
#include <QApplication>
#include <QScopeGuard>
#include <QScrollBar>

namespace Velmora {

namespace {

class CatalogueListsTest : public ListsTest {
protected:
    /// The segments of the assets' status filter.
    enum StatusSegment { New = 0, Other = 4 };

    static std::shared_ptr<Batch> AddBatch(const QString& name) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) { f.Name = name; });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    static std::shared_ptr<Asset> AddAsset(const QString& title, const std::shared_ptr<Batch>& batch) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.Title = title;
            f.BatchID = batch->ID();
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }
};

TEST_F(CatalogueListsTest, ColumnsSortingAndRowHeightAreStoredForTheNextStart) {
    const auto trees = AddBatch("Trees");
    for (const char* title : {"Oak", "Ash", "Elm"})
        AddAsset(title, trees);
    {
        auto& list = Open(UISection::Assets);
        ASSERT_LT(FindColumn(list, "Country"), 0);
        ChooseFromMenu([&] { RightClick(*list.Header().viewport(), GetHeaderPosition(list, "Title")); },
                       {"Insert Column", "Country where the asset was created"});
        EXPECT_EQ(FindColumn(list, "Country"), FindColumn(list, "Title") - 1)
            << "the column isn't where the menu was opened";

        QTest::mouseClick(list.Header().viewport(), Qt::LeftButton, {}, GetHeaderPosition(list, "Title"));
        EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList({"Ash", "Elm", "Oak"}));
        ChooseFromMenu([&] { RightClick(*list.Header().viewport(), GetHeaderPosition(list, "Batch")); },
                       {"Remove Column"});
        EXPECT_LT(FindColumn(list, "Batch"), 0);
        ChooseFromMenu([&] { RightClick(*list.Header().viewport(), GetHeaderPosition(list, "Title")); },
                       {"Row Height", "Very Large"});
        EXPECT_EQ(list.RowHeight(), 80);
    }
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    Open(UISection::History);
    WaitFor(Dbs::UnpersistFromFileAsync());
    auto& reopenedList = Open(UISection::Assets);
    EXPECT_EQ(GetColumnTexts(reopenedList, "Title"), QStringList({"Ash", "Elm", "Oak"}));
    EXPECT_GE(FindColumn(reopenedList, "Country"), 0);
    EXPECT_LT(FindColumn(reopenedList, "Batch"), 0);
    EXPECT_EQ(reopenedList.RowHeight(), 80);
}

TEST_F(CatalogueListsTest, MenuCommandsAndKeysActOnTheSelectedAssets) {
    const auto sea = AddBatch("Sea");
    const auto trees = AddBatch("Trees");
    AddAsset("Oak", trees);
    AddAsset("Ash", sea);
    const auto elm = AddAsset("Elm", trees);
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak");
    ClickRow(list, "Elm", Qt::ControlModifier);

    Platform().answers = {true};
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Oak")); }, {"Delete 2 of 2…"});
    ProcessChanges();
    EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList({"Ash"}));
    EXPECT_FALSE(Dbs::Assets().ContainsKey(elm->ID()));

    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Ash")); }, {"Go to Batch “Sea”"});
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), sea);

    window_.Window().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    list.setFocus();
    QTest::keyClick(&list, Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(Platform().clipboard.contains("\"Ash\"")) << Platform().clipboard.toStdString();

    Platform().answers = {true};
    ClickRow(list, "Ash");
    QTest::keyClick(&list, Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

TEST_F(CatalogueListsTest, AnEmptyListAsksForFilesOrSaysThatFiltersHideTheAssets) {
    AddAsset("Oak", AddBatch("Trees"));
    Dbs::Admin().SetActiveBatch(AddBatch("Sea"));
    auto& list = Open(UISection::Assets);
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::DropFilesAdvice));
    Dbs::Admin().SetActiveBatch(Dbs::Assets().AsList().front()->Batch());
    Click("status", New);
    ProcessChanges();
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::FiltersHideAll));

    const auto lake = AddBatch("Lake");
    Dbs::Admin().SetActiveBatch(lake);
    ProcessChanges();
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::DropFilesAdvice));
    AddAsset("Pier", lake);
    ProcessChanges();
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::FiltersHideAll)) << "the text still says that the batch has no files";
}

TEST_F(CatalogueListsTest, ScreenReadersGetATextForEachThumbnailAndIcon) {
    const auto trees = AddBatch("Trees");
    AddAsset("Oak", trees)->Change([](AssetFields& f) { f.Type = AssetType::EditorialVideo; });
    AddAsset({}, trees)->Change([](AssetFields& f) { f.FileOrigPath = "/photos/ash.jpg"; });
    const auto getSpokenTexts = [](NSVLTableView& list, int row) {
        const auto& cells = *QAccessible::queryAccessibleInterface(&list)->tableInterface();
        QStringList texts;
        for (int column = 0; column < cells.columnCount(); ++column)
            texts << cells.cellAt(row, column)->text(QAccessible::Name);
        return texts.join(", ").toStdString();
    };
    auto& assets = Open(UISection::Assets);
    EXPECT_EQ(getSpokenTexts(assets, 0), "Oak, Trees, , Editorial video, Oak, 1 Jan 2021, , , , , Errors: 2, New");
    EXPECT_EQ(getSpokenTexts(assets, 1), "ash.jpg, Trees, , , , 1 Jan 2021, , , , , Errors: 3, New");
    // The header of this column shows no text, but screen readers get one.
    EXPECT_EQ(assets.model()->headerData(0, Qt::Horizontal, Qt::AccessibleTextRole), "Thumb");
    EXPECT_EQ(getSpokenTexts(Open(UISection::Batches), 0), "Trees, , Photo, Trees, New, 1 Jan 2021, , 0, 2, 0, 0, 0");
}

TEST_F(CatalogueListsTest, ScreenReadersGetTheValueThatAnIconStandsFor) {
    Dbs::Options().ChangeView(ViewSectionID::Assets, [](ViewSection& section) {
        section.Settings.Active().Columns.Columns = {ViewColumn(ColumnID::AssetViewsIndicationImg),
                                                     ViewColumn(ColumnID::AssetLumbreCollectionImg)};
    });
    AddAsset("Oak", AddBatch("Trees"))->Change([](AssetFields& f) {
        f.Statistics.Edit().ViewsIndication = AssetViewsIndication::High;
        f.RawLumbreCollection = AssetLumbreCollection::TalliskPlus;
    });
    const auto& model = *Open(UISection::Assets).model();
    EXPECT_EQ(model.index(0, 0).data(Qt::AccessibleTextRole), "Popularity: High");
    EXPECT_EQ(model.index(0, 1).data(Qt::AccessibleTextRole), "Collection: TalliskPlus");
}

TEST_F(CatalogueListsTest, ASearchWithoutHitsSaysWhetherFiltersOrTheBatchMayHideAssets) {
    const auto trees = AddBatch("Trees");
    AddAsset("Oak", trees);
    const auto sea = AddBatch("Sea");
    AddAsset("Wave", sea);
    Dbs::Admin().SetActiveBatch(nullptr);
    auto& list = Open(UISection::Assets);
    Find<NSSearchField>(window_.Window(), "searchField").setText("oak");
    const auto mentionsFilters = [&] {
        window_.CurrentPane()->Refresh();
        ProcessChanges();
        return list.EmptyText() == Env::rsc(Phrase::NothingMatchesWithFilters, "oak");
    };
    // At first, the segment "Other" is off.
    EXPECT_TRUE(mentionsFilters());
    Click("status", Other);
    EXPECT_FALSE(mentionsFilters());
    Click("status", New);
    EXPECT_TRUE(mentionsFilters());
    Click("status", New);
    Dbs::Admin().SetActiveBatch(sea);
    EXPECT_TRUE(mentionsFilters()) << "the text doesn't say that the active batch may hide the asset";
    EXPECT_EQ(CountRows(list), 0);
}

TEST_F(CatalogueListsTest, TheBatchSelectorIsTintedInSectionsThatDependOnTheActiveBatch) {
    const auto& batches = Find<NSPopUpButton>(window_.Window(), "batches");
    const auto isTinted = [&] { return batches.palette().color(QPalette::Button) == Theme::Current().Selection; };
    Dbs::Admin().SetActiveBatch(AddBatch("Sea"));
    for (const auto& [section, isTintExpected] : {std::pair(UISection::Batches, false),
                                                  {UISection::Assets, true},
                                                  {UISection::Terms, true},
                                                  {UISection::Sales, false},
                                                  {UISection::Reviews, true},
                                                  {UISection::Upload, true}}) {
        window_.GoToUISection(section);
        EXPECT_EQ(isTinted(), isTintExpected) << "section " << int(section);
    }
    Dbs::Admin().SetActiveBatch(nullptr);
    EXPECT_FALSE(isTinted());
}

TEST_F(CatalogueListsTest, AMenuCommandDoesNothingAfterItsRowOrItsListIsGone) {
    const auto oak = AddAsset("Oak", AddBatch("Trees"));
    AddAsset("Ash", oak->Batch());
    auto& list = Open(UISection::Assets);
    ChooseFromMenu(
        [&] {
            RightClick(*list.viewport(), GetCellCenter(list, "Oak"));
            Dbs::Assets().Remove(oak);
            ProcessChanges();
        },
        {"Edit…"});
    EXPECT_EQ(Platform().openedDialogs, QStringList());

    RightClick(*list.viewport(), GetCellCenter(list, "Ash"));
    const QPointer<QWidget> menu = QApplication::activePopupWidget();
    ASSERT_TRUE(menu);
    QAction* edit = menu->actions().front();
    // The user chooses the entry, and at the same moment the program opens another section.
    edit->trigger();
    Open(UISection::Batches);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    ProcessChanges();
    EXPECT_FALSE(menu) << "the menu is still open";
    EXPECT_EQ(Platform().openedDialogs, QStringList());
}

TEST_F(CatalogueListsTest, TypingASearchFiltersTheListAndKeepsTheSelection) {
    const auto trees = AddBatch("Trees");
    for (const char* title : {"Oak at dawn", "Oak and ash", "Elm"})
        AddAsset(title, trees);
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak and ash");
    window_.FocusSearchField();
    auto& search = Find<NSSearchField>(window_.Window(), "searchField");
    QTest::keyClicks(&search, "oak");
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_EQ(list.model()->rowCount(), 2);
    QTest::keyClicks(&search, " ash");
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList({"Oak and ash"}));
    EXPECT_EQ(list.SelectedRows(), std::vector{0}) << "the clicked asset is no longer selected";
    QTest::keyClick(&search, Qt::Key_Escape);
    ProcessDueEvents();
    EXPECT_EQ(list.model()->rowCount(), 3);
}

TEST_F(CatalogueListsTest, KeysThatArePressedBeforeASearchHasFinishedDoNothingToTheOldRows) {
    // With so many assets, the search is still running when the keys are pressed.
    constexpr int AssetCount = 20'000;
    const auto trees = AddBatch("Trees");
    for (int i = 0; i < AssetCount; ++i)
        AddAsset(i == 7 ? "Ash" : "Elm", trees);
    auto& list = Open(UISection::Assets);
    ASSERT_TRUE(RunUntil([&] { return list.model()->rowCount() == AssetCount; }));
    auto& search = Find<NSSearchField>(window_.Window(), "searchField");
    QTest::keyClicks(&search, "ash");
    QTest::keyClick(&search, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(&list, Qt::Key_Delete);
    QTest::keyClick(&list, Qt::Key_C, Qt::ControlModifier);
    ASSERT_EQ(list.model()->rowCount(), AssetCount) << "the search finished before the keys, so this checks nothing";
    EXPECT_EQ(Platform().openedDialogs, QStringList());
    EXPECT_EQ(Platform().clipboard, QString());

    ASSERT_TRUE(RunUntil([&] { return list.model()->rowCount() == 1; }));
    Platform().answers = {true};
    QTest::keyClick(&list, Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(Dbs::Assets().Count(), AssetCount - 1) << "not exactly the found asset was deleted";
}

TEST_F(CatalogueListsTest, AnAssetThatTheProgramGoesToIsListedEvenIfFiltersHideIt) {
    const auto oak = AddAsset("Oak", AddBatch("Trees"));
    AddAsset("Ash", oak->Batch());
    auto& list = Open(UISection::Assets);
    Click("status", New);
    ProcessChanges();
    ASSERT_EQ(list.model()->rowCount(), 0);
    window_.GoToUISection(UISection::Assets, oak->ID());
    ProcessChanges();
    EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList("Oak"));
    EXPECT_EQ(list.SelectedRows(), std::vector{0});
    clock_.Advance(1000);
    ProcessChanges();
    EXPECT_EQ(list.model()->rowCount(), 1) << "the asset has disappeared, although it is still selected";
    list.clearSelection();
    clock_.Advance(1000);
    ProcessChanges();
    EXPECT_EQ(list.model()->rowCount(), 0) << "the filter should hide the asset when it is no longer selected";

    QTest::keyClick(&list, Qt::Key_Return);
    EXPECT_EQ(Platform().openedDialogs, QStringList()) << "Return opened an asset that isn't listed";
}

TEST_F(CatalogueListsTest, AFilterAlsoHidesTheSelectedAsset) {
    AddAsset("Oak", AddBatch("Trees"));
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak");
    Click("status", New);
    ProcessChanges();
    EXPECT_EQ(list.model()->rowCount(), 0);
}

TEST_F(CatalogueListsTest, SelectingABatchActivatesItAndTheActiveBatchIsSelected) {
    const auto sea = AddBatch("Sea");
    AddAsset("Wave", sea);
    AddAsset("Peak", AddBatch("Hills"));
    Dbs::Admin().SetActiveBatch(sea);
    auto& list = Open(UISection::Batches);
    const auto getSelectedName = [&] {
        return list.SelectedRows().empty() ? QString() : GetColumnTexts(list, "Name")[list.SelectedRows()[0]];
    };
    EXPECT_EQ(getSelectedName(), "Sea") << "the active batch isn't selected";
    ClickRow(list, "Hills");
    EXPECT_EQ(Dbs::Admin().ActiveBatch()->Name(), "Hills");

    Dbs::Admin().SetActiveBatch(AddBatch("Storm"));
    ProcessChanges();
    EXPECT_EQ(getSelectedName(), "Storm") << "the new active batch wasn't selected when it was listed";

    QTest::mouseClick(&Find<NSToolbarItem>(window_.Window(), "toolShowAllBatches"), Qt::LeftButton);
    EXPECT_EQ(getSelectedName(), QString());
    ClickRow(list, "Storm");
    EXPECT_EQ(Dbs::Admin().ActiveBatch()->Name(), "Storm") << "the click didn't activate the batch again";

    DoubleClick(*list.viewport(), GetCellCenter(list, "Sea"));
    EXPECT_EQ(Platform().openedSections.back().first, UISection::Assets);
    EXPECT_EQ(GetColumnTexts(Open(UISection::Assets), "Title"), QStringList({"Wave"}));
}

TEST_F(CatalogueListsTest, OpeningABatchThatASearchHasFoundShowsAllItsAssets) {
    const auto sea = AddBatch("Sea");
    sea->Change([](BatchFields& f) { f.Note = "For the calendar"; });
    AddAsset("Wave", sea);
    AddBatch("Hills");
    auto& list = Open(UISection::Batches);
    QTest::keyClicks(&Find<NSSearchField>(window_.Window(), "searchField"), "calendar");
    clock_.Advance(1000);
    ProcessDueEvents();
    ClickRow(list, "Sea");
    QTest::keyClick(&list, Qt::Key_Return);
    ASSERT_EQ(Platform().openedSections.back().first, UISection::Assets);
    EXPECT_EQ(GetColumnTexts(Open(UISection::Assets), "Title"), QStringList("Wave"));
    EXPECT_EQ(GetColumnTexts(Open(UISection::Batches), "Name"), QStringList("Sea"))
        << "the search is gone, so the user can't go on to the next batch that it found";
}

TEST_F(CatalogueListsTest, TheStatusColumnFitsItsTextInEveryLanguage) {
    const auto asset = AddAsset("Oak", AddBatch("Trees"));
    const auto restoreEnglish = qScopeGuard([] { Refs::Phrases().Load("en"); });
    for (const char* language : {"de", "es", "ru"}) {
        SCOPED_TRACE(language);
        Refs::Phrases().Load(language);
        for (const auto status : {AssetStatus::ReadyResubmit, AssetStatus::QueuedResubmit}) {
            asset->SetCoreStatus(status);
            Open(UISection::Batches);
            auto& list = Open(UISection::Assets);
            const int column = FindColumn(list, Env::rsc(Phrase::Status));
            EXPECT_GE(list.Header().sectionSize(column),
                      GridCellDelegate::TextWidth(list.model()->index(0, column).data().toString(), list.fontMetrics(),
                                                  false));
        }
    }
}

TEST_F(CatalogueListsTest, HomeAndEndGoToTheFirstAndTheLastRow) {
    const auto trees = AddBatch("Trees");
    for (int i = 0; i < 60; ++i)
        AddAsset(QStringLiteral("Tree %1").arg(i), trees);
    window_.Window().resize(1024, 640);
    auto& list = Open(UISection::Assets);
    list.SelectRow(30);

    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        /// The first selected row, and the one after the last.
        NSVLTableView::RowRange selected;
    } steps[] = {
        {.key = Qt::Key_End, .modifiers = {}, .selected = {59, 60}},
        {.key = Qt::Key_Home, .modifiers = {}, .selected = {0, 1}},
        {.key = Qt::Key_End, .modifiers = Qt::ControlModifier, .selected = {59, 60}},
        {.key = Qt::Key_Up, .modifiers = {}, .selected = {58, 59}},
        {.key = Qt::Key_Home, .modifiers = Qt::ShiftModifier, .selected = {0, 59}},
        {.key = Qt::Key_End, .modifiers = Qt::ShiftModifier | Qt::ControlModifier, .selected = {58, 60}},
        {.key = Qt::Key_Home, .modifiers = Qt::ControlModifier, .selected = {0, 1}},
    };

    for (const auto& [key, modifiers, selected] : steps) {
        SCOPED_TRACE(QKeySequence(key | modifiers).toString().toStdString());
        QTest::keyClick(&list, key, modifiers);
        EXPECT_EQ(list.SelectedRanges(), std::vector{selected});
        EXPECT_TRUE(list.viewport()->rect().intersects(list.visualRect(list.currentIndex())))
            << "the row is out of view";
        EXPECT_EQ(list.horizontalScrollBar()->value(), 0);
    }
}

TEST_F(CatalogueListsTest, ReleasesCanBeSortedSearchedCopiedAndDeleted) {
    for (const char* name : {"Anna", "Hannah", "Boathouse"}) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) { f.Name = name; });
        Dbs::Releases().AddOrUpdate(release);
    }
    auto& list = Open(UISection::Releases);
    QTest::mouseClick(list.Header().viewport(), Qt::LeftButton, {}, GetHeaderPosition(list, "Name"));
    EXPECT_EQ(GetColumnTexts(list, "Name"), QStringList({"Anna", "Boathouse", "Hannah"}));
    QTest::keyClicks(&Find<NSSearchField>(window_.Window(), "searchField"), "anna");
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_EQ(GetColumnTexts(list, "Name"), QStringList({"Anna", "Hannah"}));

    list.selectAll();
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Anna")); }, {"Copy (2 selected)"});
    EXPECT_TRUE(Platform().clipboard.startsWith("Name\tType\t")) << Platform().clipboard.toStdString();
    EXPECT_EQ(Platform().clipboard.count("\r\n"), 2);
    Platform().answers = {true};
    QTest::keyClick(&list, Qt::Key_Delete);
    EXPECT_TRUE(RunUntil([] { return Dbs::Releases().Count() == 1; }));
    ProcessChanges();
    EXPECT_EQ(list.model()->rowCount(), 0);
}

TEST_F(CatalogueListsTest, TheListShowsTheReviewsOfTheActiveBatchOrOfAllBatches) {
    for (const char* name : {"Sea", "Hills"}) {
        const auto batch = AddBatch(name);
        batch->Change([&](BatchFields& f) { f.KRTID = name; });
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) {
            f.BatchID = batch->ID();
            f.UpdatedAt = DateTime(2021, 5, 1).AddDays(int(Dbs::Reviews().Count()));
        });
        Dbs::Reviews().AddOrUpdate(review);
    }
    Dbs::Admin().SetActiveBatch(nullptr);
    auto& list = Open(UISection::Reviews);
    EXPECT_EQ(GetColumnTexts(list, "Batch"), QStringList({"Hills", "Sea"})) << "the latest review isn't the first";
    ClickRow(list, "Sea");
    QTest::keyClick(&list, Qt::Key_B, Qt::ControlModifier);
    ASSERT_EQ(Platform().openedAddresses.size(), 1);
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/Sea"));

    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Hills")); }, {"Go to Batch “Hills”"});
    EXPECT_EQ(GetColumnTexts(list, "Batch"), QStringList("Hills"));
}

TEST_F(CatalogueListsTest, TheStatusOfAReviewHasAColourForErrorsOrWarnings) {
    const auto review = std::make_shared<Review>();
    review->Change([&](ReviewFields& f) { f.BatchID = AddBatch("Sea")->ID(); });
    Dbs::Reviews().AddOrUpdate(review);
    auto& list = Open(UISection::Reviews);
    const auto& colors = Theme::Current();
    for (const auto& [status, color] : {std::pair(ReviewStatus::Accepted, colors.Text),
                                        {ReviewStatus::ToRevise, colors.Warning},
                                        {ReviewStatus::Rejected, colors.Error}}) {
        review->Change([&](ReviewFields& f) { f.Status = status; });
        const QImage cell =
            list.viewport()->grab(list.visualRect(list.model()->index(0, FindColumn(list, "Status")))).toImage();
        bool hasColor = false;
        for (int x = 0; x < cell.width(); ++x)
            for (int y = 0; y < cell.height(); ++y)
                hasColor |= cell.pixelColor(x, y) == color;
        EXPECT_TRUE(hasColor) << "status " << int(status);
    }
}

} // namespace

} // namespace Velmora
