/*
 * Tests the lists of assets, batches, releases and reviews in a real window, with a replaced
 * platform that records dialogs, opened sections and the clipboard. A test stores its records,
 * opens a section, sends mouse or key events, and lets the list catch up with ProcessChanges,
 * ProcessDueEvents or RunUntil before it reads the rows. The active batch, the view settings and
 * the state of an import are shared through Dbs and Macros, so they affect sections that are
 * opened later. Open replaces the list of the section before, so older references to a list must
 * not be used after it.
 */
#include "appkit/NSPopUpButton.h"
#include "appkit/NSSearchField.h"
#include "appkit/NSToolbar.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "desktop/ListsTest.h"
#include "desktop/Menus.h"
#include "lists/GridCellDelegate.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macros.h"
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

// Adds the records that these tests need and wraps the input steps that several of them share. The
// functions that add records only store them: none of them makes a batch active or waits for an
// open list to show the change.
class CatalogueListsTest : public ListsTest {
protected:
    /// The segments of the assets' status filter.
    enum StatusSegment { New = 0, Other = 4 };

    /// The user's answer to the question before a deletion.
    static constexpr bool ConfirmsDeletion = true;

    static std::shared_ptr<Batch> AddBatch(const QString& name) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) { f.Name = name; });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    // The batch must not be null, because its ID is read here. The title may be empty, and the
    // list then has to name the asset by its file.
    static std::shared_ptr<Asset> AddAsset(const QString& title, const std::shared_ptr<Batch>& batch) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.Title = title;
            f.BatchID = batch->ID();
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    static void AddRelease(const QString& name) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) { f.Name = name; });
        Dbs::Releases().AddOrUpdate(release);
    }

    /// Adds a batch whose name is also its ID on the portal, and a review of it. Each review is newer than the one
    /// before.
    static void AddReviewedBatch(const QString& name) {
        const auto batch = AddBatch(name);
        batch->Change([&](BatchFields& f) { f.KRTID = name; });
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) {
            f.BatchID = batch->ID();
            // The reviews are counted before this one is added. The first review therefore gets 1
            // May 2021 and the second 2 May, which gives a list sorted by date a definite order.
            f.UpdatedAt = DateTime(2021, 5, 1).AddDays(int(Dbs::Reviews().Count()));
        });
        Dbs::Reviews().AddOrUpdate(review);
    }

    /// Clicks a button of the status filter that is on. The list then hides the assets with this status.
    void TurnOffStatus(StatusSegment status) {
        Click("status", status);
        ProcessChanges();
    }

    /// Adds a text to that in the search field, and waits until the list shows what the search has found.
    void TypeSearch(const QString& text) {
        QTest::keyClicks(&Find<NSSearchField>(window_.Window(), "searchField"), text);
        // Moving the clock makes the delayed search due. This is enough for a few assets; the test
        // with 20,000 of them waits with RunUntil instead, because its search takes longer.
        clock_.Advance(1000);
        ProcessDueEvents();
    }

    /// Right-clicks the header of a column, and chooses these entries of its menu.
    static void ChooseFromHeaderMenu(NSVLTableView& list, const QString& column, const QStringList& path) {
        // Mouse events for a header go to its viewport, and the position is relative to that as
        // well.
        ChooseFromMenu([&] { RightClick(*list.Header().viewport(), GetHeaderPosition(list, column)); }, path);
    }

    /// Returns the name of the first selected batch, or an empty text if none is selected.
    static QString GetSelectedBatch(const NSVLTableView& batches) {
        // The row numbers belong to the list as it is now, so they are turned into a name at once.
        // A row without a text also gives an empty name.
        const auto rows = batches.SelectedRows();
        return rows.empty() ? QString() : GetColumnTexts(batches, "Name").value(rows.front());
    }
};

TEST_F(CatalogueListsTest, TheHeadersMenuInsertsAndRemovesColumns) {
    AddAsset("Oak", AddBatch("Trees"));
    auto& list = Open(UISection::Assets);
    ASSERT_LT(FindColumn(list, "Country"), 0);
    ChooseFromHeaderMenu(list, "Title", {"Insert Column", "Country where the asset was created"});
    // The new column takes the place of the clicked one, which moves to the right. If Title was
    // column 1, Country is now column 1 and Title column 2.
    EXPECT_EQ(FindColumn(list, "Country"), FindColumn(list, "Title") - 1)
        << "the new column isn't where the menu was opened";
    ChooseFromHeaderMenu(list, "Batch", {"Remove Column"});
    EXPECT_LT(FindColumn(list, "Batch"), 0) << "the column is still there";
}

TEST_F(CatalogueListsTest, ColumnsSortingAndRowHeightAreStoredForTheNextStart) {
    const auto trees = AddBatch("Trees");
    for (const char* title : {"Oak", "Ash", "Elm"})
        AddAsset(title, trees);
    {
        auto& list = Open(UISection::Assets);
        ChooseFromHeaderMenu(list, "Title", {"Insert Column", "Country where the asset was created"});
        ChooseFromHeaderMenu(list, "Batch", {"Remove Column"});
        ChooseFromHeaderMenu(list, "Title", {"Row Height", "Very Large"});
        EXPECT_EQ(list.RowHeight(), 80);
        // A click on a header sorts the list by this column.
        QTest::mouseClick(list.Header().viewport(), Qt::LeftButton, {}, GetHeaderPosition(list, "Title"));
        EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList({"Ash", "Elm", "Oak"}));
    }
    // Writing happens in the background. It must have finished before the file is read again
    // below, or the changes might be missing from it.
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    // Close the list, and read all data as the program does when it starts.
    Open(UISection::History);
    // The old list is gone by now, so the next one can take its columns, sorting and row height
    // only from the data that is read here.
    WaitFor(Dbs::UnpersistFromFileAsync());
    auto& list = Open(UISection::Assets);
    EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList({"Ash", "Elm", "Oak"})) << "the list isn't sorted by title";
    EXPECT_GE(FindColumn(list, "Country"), 0);
    EXPECT_LT(FindColumn(list, "Batch"), 0);
    EXPECT_EQ(list.RowHeight(), 80);
}

TEST_F(CatalogueListsTest, TheMenuDeletesAllSelectedAssets) {
    const auto trees = AddBatch("Trees");
    for (const char* title : {"Oak", "Ash", "Elm"})
        AddAsset(title, trees);
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak");
    // With Control, the click adds Elm to the selection instead of replacing Oak. Ash stays
    // unselected and must survive the deletion.
    ClickRow(list, "Elm", Qt::ControlModifier);
    Platform().answers = {ConfirmsDeletion};
    // The right-click lands on a selected row and must keep the whole selection. The number in the
    // entry's text confirms this, because ChooseFromMenu looks for exactly this text.
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Oak")); }, {"Delete 2 of 2…"});
    ProcessChanges();
    EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList({"Ash"}));
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the deleted assets are only hidden";
}

TEST_F(CatalogueListsTest, TheMenuOfAnAssetActivatesItsBatch) {
    const auto sea = AddBatch("Sea");
    AddAsset("Wave", sea);
    auto& list = Open(UISection::Assets);
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Wave")); }, {"Go to Batch “Sea”"});
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), sea);
}

TEST_F(CatalogueListsTest, KeysCopyAndDeleteTheSelectedAsset) {
    AddAsset("Ash", AddBatch("Trees"));
    auto& list = Open(UISection::Assets);
    window_.Window().activateWindow();
    // A widget has the keyboard focus only in an active window, so there is no point in going on
    // if the window doesn't become active.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    list.setFocus();
    ClickRow(list, "Ash");
    QTest::keyClick(&list, Qt::Key_C, Qt::ControlModifier);
    // The copied text may contain more than the title, so the test looks just for the title in
    // quotation marks.
    EXPECT_TRUE(Platform().clipboard.contains("\"Ash\"")) << Platform().clipboard.toStdString();
    Platform().answers = {ConfirmsDeletion};
    QTest::keyClick(&list, Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

TEST_F(CatalogueListsTest, AnEmptyListAsksForFilesOrSaysThatFiltersHideTheAssets) {
    AddAsset("Oak", AddBatch("Trees"));
    // The list shows only the assets of the active batch.
    const auto emptyBatch = AddBatch("Sea");
    // The only asset belongs to another batch. The list is therefore empty because the batch has
    // no files, and not because of a filter.
    Dbs::Admin().SetActiveBatch(emptyBatch);
    auto& list = Open(UISection::Assets);
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::DropFilesAdvice));

    // This is the batch of Oak, the only asset. The list now has something to show until the
    // filter hides it, and being empty then has a different reason and needs a different text.
    Dbs::Admin().SetActiveBatch(Dbs::Assets().AsList().front()->Batch());
    TurnOffStatus(New);
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::FiltersHideAll));
}

TEST_F(CatalogueListsTest, AnEmptyListNoLongerAsksForFilesWhenItsBatchGetsAHiddenAsset) {
    AddAsset("Oak", AddBatch("Trees"));
    const auto lake = AddBatch("Lake");
    Dbs::Admin().SetActiveBatch(lake);
    auto& list = Open(UISection::Assets);
    TurnOffStatus(New);
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::DropFilesAdvice));
    // The new asset has the status that was turned off, so the list has no rows before and after
    // this step. The text must change although no row appears.
    AddAsset("Pier", lake);
    ProcessChanges();
    EXPECT_EQ(list.EmptyText(), Env::rsc(Phrase::FiltersHideAll)) << "the text still says that the batch has no files";
}

TEST_F(CatalogueListsTest, ScreenReadersGetATextForEachThumbnailAndIcon) {
    // The first cell of each row is a thumbnail, whose text is the title or the name of the file. The type and the
    // errors are icons. Some cells are empty, so the texts have gaps.
    const auto trees = AddBatch("Trees");
    AddAsset("Oak", trees)->Change([](AssetFields& f) { f.Type = AssetType::EditorialVideo; });
    // Without a title, the thumbnail is named after the file. The expected text is "ash.jpg",
    // without the folder.
    AddAsset({}, trees)->Change([](AssetFields& f) { f.FileOrigPath = "/photos/ash.jpg"; });
    const auto getSpokenTexts = [](NSVLTableView& list, int row) {
        // The texts are read through Qt's interface for screen readers, not from the model, so
        // that the test covers what such a program really receives.
        const auto& cells = *QAccessible::queryAccessibleInterface(&list)->tableInterface();
        QStringList texts;
        for (int column = 0; column < cells.columnCount(); ++column)
            texts << cells.cellAt(row, column)->text(QAccessible::Name);
        // Empty cells are joined like the others, so each text keeps its place. In "Oak, Trees, ,
        // Editorial video" the third cell is empty, and a text that moved to another column would
        // be noticed.
        return texts.join(", ").toStdString();
    };
    auto& assets = Open(UISection::Assets);
    EXPECT_EQ(getSpokenTexts(assets, 0), "Oak, Trees, , Editorial video, Oak, 1 Jan 2021, , , , , Errors: 2, New");
    EXPECT_EQ(getSpokenTexts(assets, 1), "ash.jpg, Trees, , , , 1 Jan 2021, , , , , Errors: 3, New");
    // Opening the batches destroys the list of assets, so this check has to come after those that
    // use it.
    EXPECT_EQ(getSpokenTexts(Open(UISection::Batches), 0), "Trees, , Photo, Trees, New, 1 Jan 2021, , 0, 2, 0, 0, 0");
}

TEST_F(CatalogueListsTest, ScreenReadersGetATitleForTheColumnOfThumbnails) {
    // This column shows no title on the screen.
    AddAsset("Oak", AddBatch("Trees"));
    const auto& list = Open(UISection::Assets);
    constexpr int Thumbnails = 0;
    EXPECT_EQ(list.model()->headerData(Thumbnails, Qt::Horizontal, Qt::AccessibleTextRole), "Thumb");
}

TEST_F(CatalogueListsTest, ScreenReadersGetTheValueThatAnIconStandsFor) {
    // The settings are changed before the list is opened, so that it is built with just these two
    // columns. Column 0 is then the popularity and column 1 the collection.
    Dbs::Options().EditViewSettings(ViewSectionID::Assets, [](ViewSection& section) {
        section.Settings.Active().Columns.Columns = {ViewColumn(ColumnID::AssetViewsIndicationImg),
                                                     ViewColumn(ColumnID::AssetLumbreCollectionImg)};
    });
    AddAsset("Oak", AddBatch("Trees"))->Change([](AssetFields& f) {
        f.Statistics.Edit().ViewsIndication = AssetViewsIndication::High;
        f.RawLumbreCollection = AssetLumbreCollection::TalliskPlus;
    });
    const auto& cells = *Open(UISection::Assets).model();
    const auto getSpokenText = [&](int column) { return cells.index(0, column).data(Qt::AccessibleTextRole); };
    EXPECT_EQ(getSpokenText(0), "Popularity: High");
    EXPECT_EQ(getSpokenText(1), "Collection: TalliskPlus");
}

TEST_F(CatalogueListsTest, ASearchWithoutHitsSaysWhetherFiltersOrTheBatchMayHideAssets) {
    AddAsset("Oak", AddBatch("Trees"));
    const auto sea = AddBatch("Sea");
    AddAsset("Wave", sea);
    Dbs::Admin().SetActiveBatch(nullptr);
    auto& list = Open(UISection::Assets);
    // This replaces the whole text at once and doesn't move the clock. The search is therefore
    // started by the Refresh in the function below.
    Find<NSSearchField>(window_.Window(), "searchField").setText("oak");
    // Searches again after each change and compares the entire text. The result is false for any
    // other text, also for one that doesn't mention filters at all.
    const auto mentionsFilters = [&] {
        window_.CurrentPane()->Refresh();
        ProcessChanges();
        return list.EmptyText() == Env::rsc(Phrase::NothingMatchesWithFilters, "oak");
    };
    // Each click on a status turns it on or off. At first, only "Other" is off.
    EXPECT_TRUE(mentionsFilters());
    // Now every status is on and no batch is active, so nothing but the search can be the reason
    // for a missing asset.
    Click("status", Other);
    EXPECT_FALSE(mentionsFilters()) << "the text mentions filters, although the list shows every status";
    Click("status", New);
    EXPECT_TRUE(mentionsFilters());
    // Turns the status on again, so that in the last check the active batch alone can hide the
    // asset. Oak belongs to Trees, not to Sea.
    Click("status", New);

    Dbs::Admin().SetActiveBatch(sea);
    EXPECT_TRUE(mentionsFilters()) << "the text doesn't say that the active batch may hide the asset";
    EXPECT_EQ(CountRows(list), 0);
}

TEST_F(CatalogueListsTest, TheBatchSelectorIsTintedInSectionsThatDependOnTheActiveBatch) {
    // These sections show only the assets, keywords or reviews of the active batch.
    const auto& batches = Find<NSPopUpButton>(window_.Window(), "batches");
    const auto isTinted = [&] { return batches.palette().color(QPalette::Button) == Theme::Current().Selection; };

    const struct {
        const char* name;
        UISection section;
        bool dependsOnActiveBatch;
    } cases[] = {
        {"batches", UISection::Batches, false}, {"assets", UISection::Assets, true},
        {"keywords", UISection::Terms, true},   {"sales", UISection::Sales, false},
        {"reviews", UISection::Reviews, true},  {"upload", UISection::Upload, true},
    };

    // A batch must be active here. Without one, the selector isn't tinted even in the sections
    // that depend on it.
    Dbs::Admin().SetActiveBatch(AddBatch("Sea"));
    for (const auto& [name, section, dependsOnActiveBatch] : cases) {
        window_.GoToUISection(section);
        EXPECT_EQ(isTinted(), dependsOnActiveBatch) << name;
    }
    // The last section of the loop is one that tints the selector. The colour can now disappear
    // only because no batch is active.
    Dbs::Admin().SetActiveBatch(nullptr);
    EXPECT_FALSE(isTinted()) << "the selector is tinted, although the section shows all batches";
}

TEST_F(CatalogueListsTest, AMenuCommandDoesNothingIfItsAssetWasRemovedWhileTheMenuWasOpen) {
    const auto oak = AddAsset("Oak", AddBatch("Trees"));
    // A second asset stays in the list. A command that went by the row instead of the asset could
    // open this one by mistake.
    AddAsset("Ash", oak->Batch());
    auto& list = Open(UISection::Assets);
    // ChooseFromMenu calls this to open the menu and chooses the entry afterwards. The asset is
    // thus removed between these two steps, while oak keeps the object itself alive.
    const auto openMenu = [&] {
        RightClick(*list.viewport(), GetCellCenter(list, "Oak"));
        Dbs::Assets().Remove(oak);
        ProcessChanges();
    };
    ChooseFromMenu(openMenu, {"Edit…"});
    EXPECT_EQ(Platform().openedDialogs, QStringList());
}

TEST_F(CatalogueListsTest, AMenuCommandDoesNothingIfItsListIsClosedAtTheSameMoment) {
    AddAsset("Ash", AddBatch("Trees"));
    auto& list = Open(UISection::Assets);
    RightClick(*list.viewport(), GetCellCenter(list, "Ash"));
    // A QPointer becomes null when its widget is deleted, so the test can check later that the
    // menu is gone without touching a deleted object.
    const QPointer<QWidget> menu = QApplication::activePopupWidget();
    ASSERT_TRUE(menu);
    QAction* edit = menu->actions().front();
    // The entry is triggered directly and no events are processed before the section changes. The
    // command is then still waiting when its list is destroyed.
    edit->trigger();
    // The program opens another section before the command begins.
    Open(UISection::Batches);
    // Widgets that were passed to deleteLater are deleted only when this kind of event is
    // delivered. Outside an event loop, that has to be requested explicitly.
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
    TypeSearch("oak");
    EXPECT_EQ(CountRows(list), 2);
    // The field now contains "oak ash". Both words must occur: "Oak at dawn" has no "ash", so only
    // the selected asset is left. It moves to row 0 and has to remain selected there.
    TypeSearch(" ash");
    EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList({"Oak and ash"}));
    EXPECT_EQ(list.SelectedRows(), std::vector{0}) << "the clicked asset is no longer selected";
    QTest::keyClick(&Find<NSSearchField>(window_.Window(), "searchField"), Qt::Key_Escape);
    ProcessDueEvents();
    EXPECT_EQ(CountRows(list), 3) << "Escape hasn't ended the search";
}

TEST_F(CatalogueListsTest, KeysThatArePressedBeforeASearchHasFinishedDoNothingToTheOldRows) {
    // With so many assets, the search is still running when the keys are pressed.
    constexpr int AssetCount = 20'000;
    const auto trees = AddBatch("Trees");
    // A single asset, the one with i == 7, matches the search below. The 19,999 others don't.
    for (int i = 0; i < AssetCount; ++i)
        AddAsset(i == 7 ? "Ash" : "Elm", trees);
    auto& list = Open(UISection::Assets);
    // A list of this size may take several rounds to fill. All rows must be there, so that the old
    // rows can later be told from the result of the search.
    ASSERT_TRUE(RunUntil([&] { return CountRows(list) == AssetCount; }));
    auto& search = Find<NSSearchField>(window_.Window(), "searchField");
    QTest::keyClicks(&search, "ash");
    // The down arrow key starts the search and moves the focus to the list. Then select, delete and copy everything.
    QTest::keyClick(&search, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(&list, Qt::Key_Delete);
    QTest::keyClick(&list, Qt::Key_C, Qt::ControlModifier);
    ASSERT_EQ(CountRows(list), AssetCount) << "the search finished before the keys, so this checks nothing";
    EXPECT_EQ(Platform().openedDialogs, QStringList());
    EXPECT_EQ(Platform().clipboard, QString());

    // Now the search has finished. The test selects nothing itself before it presses Delete again,
    // so the found row must already be selected. 19,999 assets then remain.
    ASSERT_TRUE(RunUntil([&] { return CountRows(list) == 1; }));
    Platform().answers = {ConfirmsDeletion};
    QTest::keyClick(&list, Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(Dbs::Assets().Count(), AssetCount - 1) << "not exactly the found asset was deleted";
}

TEST_F(CatalogueListsTest, AnAssetThatTheProgramGoesToIsListedWhileItIsSelectedEvenIfFiltersHideIt) {
    // For example, the user clicks the asset in another section.
    const auto oak = AddAsset("Oak", AddBatch("Trees"));
    AddAsset("Ash", oak->Batch());
    auto& list = Open(UISection::Assets);
    TurnOffStatus(New);
    ASSERT_EQ(CountRows(list), 0);
    // The section is open already, so the same list stays in use. Going to an asset by its ID
    // makes the list show it in spite of the filter, but without the other hidden asset, Ash.
    window_.GoToUISection(UISection::Assets, oak->ID());
    ProcessChanges();
    EXPECT_EQ(GetColumnTexts(list, "Title"), QStringList("Oak"));
    EXPECT_EQ(list.SelectedRows(), std::vector{0}) << "the asset isn't selected";

    // Soon after each change of the selection, the list removes the rows that its filters hide.
    constexpr int LongerThanRemovalDelay = 1000;
    clock_.Advance(LongerThanRemovalDelay);
    ProcessChanges();
    EXPECT_EQ(CountRows(list), 1) << "the asset has disappeared, although it is still selected";
    // Without the selection, nothing protects the asset from the filter any more. It still stays
    // until the delay has passed, so the clock must be moved again.
    list.clearSelection();
    clock_.Advance(LongerThanRemovalDelay);
    ProcessChanges();
    EXPECT_EQ(CountRows(list), 0) << "the filter should hide the asset when it is no longer selected";

    // Return opens the selected asset, but now there is none.
    QTest::keyClick(&list, Qt::Key_Return);
    EXPECT_EQ(Platform().openedDialogs, QStringList()) << "Return opened an asset that isn't listed";
}

TEST_F(CatalogueListsTest, ASectionKeepsItsSelectionAndPositionWhileAnotherOneIsOpen) {
    const auto trees = AddBatch("Trees"), flowers = AddBatch("Flowers");
    // Ten of the hundred assets, those whose number ends in 0, belong to Flowers. A switch to
    // Trees thus hides a known part of the list.
    for (int i = 0; i < 100; ++i)
        AddAsset(QString::number(i), i % 10 == 0 ? flowers : trees);
    // This is a pointer because every return to the section creates a new list. The functions
    // below capture it by reference and so use the current one.
    auto* list = &Open(UISection::Assets);
    const auto getSelectedTitles = [&] {
        QStringList titles;
        for (const int row : list->SelectedRows())
            titles << GetColumnTexts(*list, "Title").value(row);
        return titles;
    };
    const auto leaveAndReturn = [&] {
        Open(UISection::Sales);
        list = &Open(UISection::Assets);
    };
    list->SelectRows({50, 51, 52, 53, 54, 55, 56, 57, 58, 59});
    list->ScrollRowTo(45, 0);
    const int scrollPosition = list->verticalScrollBar()->value();
    QStringList titles = getSelectedTitles();
    leaveAndReturn();
    EXPECT_EQ(getSelectedTitles(), titles);
    EXPECT_EQ(list->verticalScrollBar()->value(), scrollPosition);

    // The list now hides one of the selected assets.
    Open(UISection::Sales);
    // The batch changes while the list of assets is closed. When it opens again, it must restore a
    // selection in which one asset can no longer be shown.
    Dbs::Admin().SetActiveBatch(trees);
    list = &Open(UISection::Assets);
    titles.removeIf([](const QString& title) { return title.endsWith('0'); });
    EXPECT_EQ(getSelectedTitles(), titles);
    // The hidden asset can be listed again now. The selection was reduced when the list was shown
    // without it, so it must not come back.
    Dbs::Admin().SetActiveBatch(nullptr);
    leaveAndReturn();
    EXPECT_EQ(getSelectedTitles(), titles) << "an asset is selected again, although the list had forgotten it";
}

TEST_F(CatalogueListsTest, NewFilesAreInViewEvenIfAnAssetIsSelected) {
    const auto batch = AddBatch("Trees");
    for (int i = 0; i < 60; ++i)
        AddAsset(QString::number(i), batch);
    auto& list = Open(UISection::Assets);
    const auto addAssetsDuringImport = [&](int count) {
        Macros::AddAssets().SetRunning(true);
        for (int i = 0; i < count; ++i)
            AddAsset("new", batch);
        ProcessChanges();
    };
    // This selection is older than the import. It must not hold the list in place, because the
    // user wants to see the files that arrive.
    list.SelectRow(1);
    // After so many changes, the list reloads itself.
    constexpr int EnoughForAReload = 150;
    // The two counts test two ways of updating. 150 assets make the list reload, while a single
    // one is inserted into the existing rows. Both must leave the list at its top.
    for (const int count : {EnoughForAReload, 1}) {
        addAssetsDuringImport(count);
        EXPECT_EQ(list.verticalScrollBar()->value(), 0);
    }
    // The user describes one of the new assets while the import continues.
    list.SelectRow(0);
    // This time the selection was made during the import. The list scrolls down as the new row is
    // added above, so that the selected asset stays where it is on the screen.
    addAssetsDuringImport(1);
    EXPECT_GT(list.verticalScrollBar()->value(), 0) << "the asset that the user is describing has moved";
    Macros::AddAssets().SetRunning(false);

    // This starts another import, for which the earlier selection no longer counts. The list is at
    // its top again, and the asset that was selected as row 0 is now row 2.
    addAssetsDuringImport(1);
    EXPECT_EQ(list.verticalScrollBar()->value(), 0);
    const int selectedRow = list.SelectedRows().at(0), position = list.rowViewportPosition(selectedRow);
    // The row is already selected, so this click doesn't change the selection. It must still tell
    // the list to keep the asset in place. The point is 5 pixels below the upper edge of the row,
    // and so inside it.
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {10, position + 5});
    addAssetsDuringImport(1);
    // One new row above moves the asset from selectedRow to selectedRow + 1. Its position in
    // pixels must be the same as before.
    EXPECT_EQ(list.rowViewportPosition(selectedRow + 1), position)
        << "the asset has moved, although the user has clicked it again to describe it";
    // The state of the import is shared by the whole program, so it must not remain set after the
    // test.
    Macros::AddAssets().SetRunning(false);
}

TEST_F(CatalogueListsTest, TheSelectedAssetStaysInPlaceWhenASyncAddsOthersEvenAfterAReturnToItsSection) {
    const auto batch = AddBatch("Trees");
    for (int i = 0; i < 60; ++i)
        AddAsset(QString::number(i), batch);
    auto* list = &Open(UISection::Assets);
    // No import is marked as running here, so the list treats these assets as ones that a sync has
    // added, and keeps the selected asset in place.
    const auto addAssets = [&] {
        for (int i = 0; i < 30; ++i)
            AddAsset("new", batch);
        ProcessChanges();
    };
    // The position is measured in pixels from the top of the visible area, not as a row number.
    // With 30 new rows above it each time, row 2 becomes row 32, 62 and then 92, while the
    // position has to stay the same.
    const auto getPosition = [&] { return list->rowViewportPosition(list->SelectedRows().at(0)); };
    list->SelectRow(2);
    const int position = getPosition();
    addAssets();
    ASSERT_EQ(getPosition(), position);
    Open(UISection::Sales);
    list = &Open(UISection::Assets);
    EXPECT_EQ(getPosition(), position) << "the list has lost its position";
    addAssets();
    EXPECT_EQ(getPosition(), position) << "the asset has moved after the return";
    Open(UISection::Sales);
    // The list doesn't exist while these assets are added. When it opens again, it must find the
    // selected asset by more than its old row or scroll position, because both have changed.
    addAssets();
    list = &Open(UISection::Assets);
    EXPECT_EQ(getPosition(), position) << "the asset has moved because of a sync in another section";

    Open(UISection::Sales);
    Macros::AddAssets().SetRunning(true);
    addAssets();
    // The import ends before the section is opened again. The list must therefore remember that
    // files were imported in the meantime, even though none is running when it is built.
    Macros::AddAssets().SetRunning(false);
    list = &Open(UISection::Assets);
    EXPECT_EQ(list->verticalScrollBar()->value(), 0) << "the files that the user has just added are out of view";
}

TEST_F(CatalogueListsTest, AFilterAlsoHidesTheSelectedAsset) {
    AddAsset("Oak", AddBatch("Trees"));
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak");
    // This asset was selected by a click while the filter still showed it, so the filter applies
    // to it as usual. An asset that the program goes to is an exception.
    TurnOffStatus(New);
    EXPECT_EQ(CountRows(list), 0);
}

TEST_F(CatalogueListsTest, ABatchIsActivatedByAClickAndSelectedWhenItIsActive) {
    // The program adds new files to the active batch.
    Dbs::Admin().SetActiveBatch(AddBatch("Sea"));
    AddBatch("Hills");
    auto& list = Open(UISection::Batches);
    EXPECT_EQ(GetSelectedBatch(list), "Sea") << "the active batch isn't selected";
    ClickRow(list, "Hills");
    EXPECT_EQ(Dbs::Admin().ActiveBatch()->Name(), "Hills");

    // The new batch becomes active before the open list has a row for it. The selection can follow
    // only when ProcessChanges has added this row.
    Dbs::Admin().SetActiveBatch(AddBatch("Storm"));
    ProcessChanges();
    EXPECT_EQ(GetSelectedBatch(list), "Storm") << "the new active batch wasn't selected when it was listed";
}

TEST_F(CatalogueListsTest, AfterAllBatchesWereShownAClickActivatesTheSameBatchAgain) {
    // While no batch is active, other sections show the assets of all batches.
    AddBatch("Storm");
    auto& list = Open(UISection::Batches);
    ClickRow(list, "Storm");
    // After this click no batch is active. The row must lose its selection as well, because a
    // second click on a row that is still selected wouldn't change the selection and might then
    // have no effect.
    QTest::mouseClick(&Find<NSToolbarItem>(window_.Window(), "toolShowAllBatches"), Qt::LeftButton);
    EXPECT_EQ(GetSelectedBatch(list), "") << "a batch is selected, although none is active";
    ClickRow(list, "Storm");
    // The next line uses the batch, so the test must stop here if none is active.
    ASSERT_TRUE(Dbs::Admin().ActiveBatch());
    EXPECT_EQ(Dbs::Admin().ActiveBatch()->Name(), "Storm");
}

TEST_F(CatalogueListsTest, ADoubleClickOnABatchOpensTheListOfItsAssets) {
    AddAsset("Wave", AddBatch("Sea"));
    AddAsset("Peak", AddBatch("Hills"));
    auto& list = Open(UISection::Batches);
    // The click also makes Sea the active batch. That is why the list of assets contains Wave
    // below, but not Peak.
    DoubleClick(*list.viewport(), GetCellCenter(list, "Sea"));
    // Reading the last element of an empty container is undefined, so the test stops here if
    // nothing was opened.
    ASSERT_FALSE(Platform().openedSections.empty());
    EXPECT_EQ(Platform().openedSections.back().first, UISection::Assets);
    // The test itself must open this section, because the real desktop is replaced.
    EXPECT_EQ(GetColumnTexts(Open(UISection::Assets), "Title"), QStringList({"Wave"}));
}

TEST_F(CatalogueListsTest, OpeningABatchThatASearchHasFoundShowsAllItsAssets) {
    // The search finds the word in the note of the batch. No asset has this word.
    const auto sea = AddBatch("Sea");
    sea->Change([](BatchFields& f) { f.Note = "For the calendar"; });
    AddAsset("Wave", sea);
    AddBatch("Hills");
    auto& list = Open(UISection::Batches);
    TypeSearch("calendar");
    ClickRow(list, "Sea");
    QTest::keyClick(&list, Qt::Key_Return);
    ASSERT_EQ(Platform().openedSections.back().first, UISection::Assets);
    // No asset contains "calendar", so the list would be empty if the search were still in effect
    // here.
    EXPECT_EQ(GetColumnTexts(Open(UISection::Assets), "Title"), QStringList("Wave"))
        << "the search also filters the assets";
    // On the return to the batches, the search applies again. Hills has no such note and stays
    // hidden.
    EXPECT_EQ(GetColumnTexts(Open(UISection::Batches), "Name"), QStringList("Sea"))
        << "the search is gone, so the user can't go on to the next batch that it found";
}

TEST_F(CatalogueListsTest, TheStatusColumnFitsItsTextInLanguagesWithLongWords) {
    const auto asset = AddAsset("Oak", AddBatch("Trees"));
    // The language applies to the whole program. The guard loads English again however the test
    // ends, so that later tests find the texts they look for.
    const auto restoreEnglish = qScopeGuard([] { Refs::Phrases().Load("en"); });
    for (const char* language : {"de", "es", "ru"}) {
        Refs::Phrases().Load(language);
        for (const auto status : {AssetStatus::ReadyResubmit, AssetStatus::QueuedResubmit}) {
            asset->SetStatusAndNotify(status);
            // Open the list again, which measures its texts.
            Open(UISection::Batches);
            auto& list = Open(UISection::Assets);
            // FindColumn goes by the title that is shown. That title is translated, so it is
            // looked up in the language that was just loaded.
            const int column = FindColumn(list, Env::rsc(Phrase::Status));
            const QString text = list.model()->index(0, column).data().toString();
            const int columnWidth = list.Header().sectionSize(column);
            // The text is measured in the list's own font. The column may be wider than the text,
            // but a narrower one would cut it off.
            EXPECT_GE(columnWidth, GridCellDelegate::TextWidth(text, list.fontMetrics(), false)) << text.toStdString();
        }
    }
}

TEST_F(CatalogueListsTest, HomeAndEndGoToTheFirstAndTheLastRow) {
    const auto trees = AddBatch("Trees");
    for (int i = 0; i < 60; ++i)
        AddAsset(QStringLiteral("Tree %1").arg(i), trees);
    // With a fixed size, the checks for visible rows and sideways scrolling don't depend on the
    // size that the window has at first.
    window_.Window().resize(1024, 640);
    auto& list = Open(UISection::Assets);
    list.SelectRow(30);

    // Each key continues from the row that the one before has reached. With Shift, all rows on the way are selected.
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        int firstSelectedRow;
        // This row is part of the selection, too. Rows are counted from 0, so the last of the 60
        // rows is 59.
        int lastSelectedRow;
    } steps[] = {
        {.key = Qt::Key_End, .modifiers = {}, .firstSelectedRow = 59, .lastSelectedRow = 59},
        {.key = Qt::Key_Home, .modifiers = {}, .firstSelectedRow = 0, .lastSelectedRow = 0},
        {.key = Qt::Key_End, .modifiers = Qt::ControlModifier, .firstSelectedRow = 59, .lastSelectedRow = 59},
        {.key = Qt::Key_Up, .modifiers = {}, .firstSelectedRow = 58, .lastSelectedRow = 58},
        {.key = Qt::Key_Home, .modifiers = Qt::ShiftModifier, .firstSelectedRow = 0, .lastSelectedRow = 58},
        {.key = Qt::Key_End,
         .modifiers = Qt::ShiftModifier | Qt::ControlModifier,
         .firstSelectedRow = 58,
         .lastSelectedRow = 59},
        {.key = Qt::Key_Home, .modifiers = Qt::ControlModifier, .firstSelectedRow = 0, .lastSelectedRow = 0},
    };

    // The steps must stay in this order. Up leaves row 58 as the start of the selection, and Shift
    // with Home extends it to rows 0 to 58. Shift with End then starts from row 58 again, so the
    // result is 58 to 59 and not 0 to 59.
    for (const auto& [key, modifiers, firstSelectedRow, lastSelectedRow] : steps) {
        SCOPED_TRACE(QKeySequence(key | modifiers).toString().toStdString());
        QTest::keyClick(&list, key, modifiers);
        // The end of a RowRange isn't part of it, hence the 1. Rows 58 to 59 become the range from
        // 58 to 60.
        const NSVLTableView::RowRange expected{firstSelectedRow, lastSelectedRow + 1};
        EXPECT_EQ(list.SelectedRanges(), std::vector{expected});
        // It is enough if a part of the row can be seen.
        EXPECT_TRUE(list.viewport()->rect().intersects(list.visualRect(list.currentIndex())))
            << "the row is out of view";
        // In a plain Qt table, Home and End go to the first and last column of the row, which
        // could move the view sideways.
        EXPECT_EQ(list.horizontalScrollBar()->value(), 0) << "the list has scrolled sideways";
    }
}

TEST_F(CatalogueListsTest, ReleasesCanBeSortedAndSearchedByName) {
    for (const char* name : {"Anna", "Hannah", "Boathouse"})
        AddRelease(name);
    auto& list = Open(UISection::Releases);
    QTest::mouseClick(list.Header().viewport(), Qt::LeftButton, {}, GetHeaderPosition(list, "Name"));
    EXPECT_EQ(GetColumnTexts(list, "Name"), QStringList({"Anna", "Boathouse", "Hannah"}));
    // The search ignores case and also finds text inside a word, so "anna" matches both Anna and
    // Hannah.
    TypeSearch("anna");
    EXPECT_EQ(GetColumnTexts(list, "Name"), QStringList({"Anna", "Hannah"}));
}

TEST_F(CatalogueListsTest, SelectedReleasesAreCopiedAsATableWithTitles) {
    for (const char* name : {"Anna", "Hannah"})
        AddRelease(name);
    auto& list = Open(UISection::Releases);
    list.selectAll();
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Anna")); }, {"Copy (2 selected)"});
    const QString& table = Platform().clipboard;
    EXPECT_TRUE(table.startsWith("Name\tType\t")) << table.toStdString();
    // The line ends stand between the lines and not after the last one. A title line and two
    // releases are three lines with two line ends.
    EXPECT_EQ(table.count("\r\n"), 2) << "the table doesn't consist of a title line and a line for each release";
}

TEST_F(CatalogueListsTest, DeleteRemovesAllSelectedReleasesButNoneThatASearchHides) {
    for (const char* name : {"Anna", "Hannah", "Boathouse"})
        AddRelease(name);
    auto& list = Open(UISection::Releases);
    TypeSearch("anna");
    // The search is still active, so this selects Anna and Hannah. Boathouse isn't listed and must
    // not be deleted with them.
    list.selectAll();
    Platform().answers = {ConfirmsDeletion};
    QTest::keyClick(&list, Qt::Key_Delete);
    // The releases may not be gone as soon as the key is handled, so the test waits until
    // Boathouse is the only one left.
    EXPECT_TRUE(RunUntil([] { return Dbs::Releases().Count() == 1; }));
    ProcessChanges();
    // The release that is left doesn't match the search, so the list is empty although the
    // database isn't.
    EXPECT_EQ(CountRows(list), 0);
}

TEST_F(CatalogueListsTest, TheListShowsTheReviewsOfTheActiveBatchOrOfAllBatches) {
    for (const char* name : {"Sea", "Hills"})
        AddReviewedBatch(name);
    Dbs::Admin().SetActiveBatch(nullptr);
    auto& list = Open(UISection::Reviews);
    EXPECT_EQ(GetColumnTexts(list, "Batch"), QStringList({"Hills", "Sea"})) << "the latest review isn't the first";
    // This command makes the review's batch the active one.
    ChooseFromMenu([&] { RightClick(*list.viewport(), GetCellCenter(list, "Hills")); }, {"Go to Batch “Hills”"});
    EXPECT_EQ(GetColumnTexts(list, "Batch"), QStringList("Hills"));
}

TEST_F(CatalogueListsTest, ControlBOpensTheReviewedBatchOnThePortalsWebSite) {
    for (const char* name : {"Sea", "Hills"})
        AddReviewedBatch(name);
    Dbs::Admin().SetActiveBatch(nullptr);
    auto& list = Open(UISection::Reviews);
    ClickRow(list, "Sea");
    QTest::keyClick(&list, Qt::Key_B, Qt::ControlModifier);
    // The test stops here if no address was opened, because the next line reads the first one.
    ASSERT_EQ(Platform().openedAddresses.size(), 1);
    // The address ends with the batch's ID on the portal. AddReviewedBatch has set this ID to the
    // name, so the ending shows which batch was opened.
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/Sea"));
}

TEST_F(CatalogueListsTest, TheStatusOfAReviewHasAColourForErrorsOrWarnings) {
    const auto review = std::make_shared<Review>();
    review->Change([&](ReviewFields& f) { f.BatchID = AddBatch("Sea")->ID(); });
    Dbs::Reviews().AddOrUpdate(review);
    auto& list = Open(UISection::Reviews);
    // Draws the status cell into an image and looks for a pixel of exactly this colour. One is
    // enough, because the smoothed edges of letters have mixed colours. The cell is drawn anew in
    // each call, so it shows the current status.
    const auto showsColor = [&](const QColor& color) {
        const QRect cell = list.visualRect(list.model()->index(0, FindColumn(list, "Status")));
        const QImage image = list.viewport()->grab(cell).toImage();
        for (int x = 0; x < image.width(); ++x)
            for (int y = 0; y < image.height(); ++y)
                if (image.pixelColor(x, y) == color)
                    return true;
        return false;
    };
    // Changes the stored review itself. The open list reads the new status from it when the cell
    // is drawn next.
    const auto setStatus = [&](ReviewStatus status) { review->Change([&](ReviewFields& f) { f.Status = status; }); };

    // An accepted review is neither a warning nor an error, so its status has the normal colour of
    // text.
    setStatus(ReviewStatus::Accepted);
    EXPECT_TRUE(showsColor(Theme::Current().Text));
    setStatus(ReviewStatus::ToRevise);
    EXPECT_TRUE(showsColor(Theme::Current().Warning));
    setStatus(ReviewStatus::Rejected);
    EXPECT_TRUE(showsColor(Theme::Current().Error));
}

} // namespace

} // namespace Velmora
