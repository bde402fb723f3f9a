/*
 * Checks how lists look and react to keyboard and mouse, mainly by driving a real window with
 * synthetic Qt events and reading back geometry, grabbed pixels, tooltips, selection or clipboard.
 * Most tests first put data into the shared Dbs stores and set the window size and account domain,
 * then call Open, because a list takes its columns when its section is opened. Helpers in the
 * fixture find columns by ID, compute edges in viewport coordinates and move the focus to a
 * header. A few tests skip the window and examine a text painter, a history item or a separate
 * sidebar directly.
 */
#include "agency/Statements.h"
#include "appkit/NSSegmentedControl.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "desktop/ListsTest.h"
#include "desktop/Menus.h"
#include "lists/CellTextPainter.h"
#include "lists/GridModel.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/NSVLViewController.h"
#include "shell/SourceList.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/SampleCatalogue.h"

#include <QAccessible>
#include <QApplication>
#include <QLineEdit>
#include <QScopeGuard>
#include <QScrollBar>
#include <QToolTip>

namespace Velmora {

namespace {

class ListLooksTest : public ListsTest {
protected:
    // Stores a new batch for each call, so two calls give two assets in two different batches. The
    // batch is stored before the asset because the asset refers to it by the ID of the object that
    // AddOrUpdate returns.
    static void AddAsset(const QString& title) {
        const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.Title = title;
            f.BatchID = batch->ID();
        });
        Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Fills the columns to the left of the status, so that they need more space.
    static void FillAllColumnsOfFirstAsset() {
        // Needs at least one stored asset, since front() of an empty list is undefined. Fill the
        // sample catalogue first.
        Dbs::Assets().AsList().front()->Change([](AssetFields& f) {
            f.MasterID = "480000192";
            f.CollectionCode = "ATL";
            f.Status = AssetStatus::Active;
            f.AddedAt = DateTime(2026, 12, 30);
            // The assignment runs from right to left, so all three dates become 30 December 2026
            // and each date column has a text to show.
            f.ShootDate = f.RawUploadedAt = f.AddedAt;
        });
    }

    /// Calls `check` with accounts of both sites, which have different columns, and with the window sizes of small
    /// notebooks.
    void ForEachSiteAndWindowSize(const std::function<void()>& check) {
        // Runs `check` four times, with both window sizes for each domain. The domain and size of
        // the last round, Quarrin at 1440 x 900, stay in effect after the return.
        for (const bool isQuarrin : {false, true})
            for (const QSize size : {QSize(1366, 768), QSize(1440, 900)}) {
                // Names the combination in each failure message, because the same expectations run
                // in every round.
                SCOPED_TRACE(testing::Message() << (isQuarrin ? "Quarrin" : "Lumbre") << ", " << size.width());
                Dbs::Admin().Change(
                    [&](AdminFields& f) { f.Domain = isQuarrin ? Literals::QuarrinDomain.toString() : ""; });
                window_.Window().resize(size);
                // Leave the section that is open, so that its list is created again with the columns of this site.
                Open(UISection::History);
                // The history is open at this point, so `check` has to open the section it wants
                // to examine.
                check();
            }
    }

    // Finds a column by its ID instead of its title, which also works for columns whose title is
    // unknown to the test. The list's model must be a GridModel.
    static int FindColumnByID(const NSVLTableView& list, ColumnID id) {
        const auto& model = static_cast<const GridModel&>(*list.model());
        // The loop ends at the matching column and has no other limit, so the ID must belong to a
        // column that the list currently has.
        int column = 0;
        while (model.Column(column).ID != id)
            ++column;
        return column;
    }

    /// Returns the position of a column's right edge in the visible part of the list.
    static int GetRightEdge(const NSVLTableView& list, int column) {
        // Both values are in pixels, and the position already includes horizontal scrolling. A
        // column at 900 with a width of 100 ends at 1000, so it is fully visible in a viewport at
        // least 1000 wide, unless it starts left of 0.
        return list.columnViewportPosition(column) + list.columnWidth(column);
    }

    /// Returns the text of the tooltip, or an empty text if none is shown.
    static QString GetToolTip(const NSVLTableView& list, QPoint position) {
        // Sending the help event directly avoids waiting for the hover delay. The position is in
        // viewport coordinates, and its global counterpart tells Qt where on the screen the
        // tooltip belongs.
        QHelpEvent event(QEvent::ToolTip, position, list.viewport()->mapToGlobal(position));
        QApplication::sendEvent(list.viewport(), &event);
        return QToolTip::isVisible() ? QToolTip::text() : QString();
    }

    /// Moves the keyboard focus from the list to the header of this column.
    static void FocusHeader(NSVLTableView& list, int column) {
        // Shift+Tab goes back from the list to its header, so the list must have the focus first.
        list.setFocus();
        QTest::keyClick(&list, Qt::Key_Tab, Qt::ShiftModifier);
        // A failed ASSERT leaves this helper but not the test that called it, which then continues
        // with the focus in the wrong place.
        ASSERT_TRUE(RunUntil([&] { return list.Header().hasFocus(); }));
        // Relies on the focus starting at the first header: column 2 takes two presses of the
        // right arrow key, column 0 takes none.
        for (int i = 0; i < column; ++i)
            QTest::keyClick(&list.Header(), Qt::Key_Right);
    }
};

TEST_F(ListLooksTest, EveryColumnIsAtFirstWideEnoughForItsHeader) {
    SampleCatalogue({.assets = 20}).Fill();
    window_.Window().resize(1024, 640);
    for (const UISection section : {UISection::Batches, UISection::Assets, UISection::Sales}) {
        const auto& header = Open(section).Header();
        for (int column = 0; column < header.count(); ++column) {
            const QString title = header.model()->headerData(column, Qt::Horizontal).toString();
            constexpr int SortArrowAndMargins = 16;
            // The comparison is strict: a title that is 40 pixels wide needs a section of at least
            // 57 pixels.
            EXPECT_GT(header.sectionSize(column), header.fontMetrics().horizontalAdvance(title) + SortArrowAndMargins)
                << title.toStdString();
        }
    }
}

TEST_F(ListLooksTest, SelectingARowDoesNotScrollTheListSideways) {
    // The window is too narrow for all columns. By default, Qt would scroll to the clicked cell, which is partly out of
    // view.
    SampleCatalogue({.assets = 20}).Fill();
    window_.Window().resize(1024, 640);
    auto& list = Open(UISection::Assets);
    // Two pixels from the right border the click hits the column that the border cuts off, which
    // is the cell Qt would want to reveal.
    const QPoint rightEdgeOfFirstRow(list.viewport()->width() - 2, 5);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, rightEdgeOfFirstRow);
    // The click has made row 0 current, so this key selects row 1. It checks that moving by
    // keyboard doesn't scroll sideways either.
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(list.SelectedRows(), std::vector{1});
    EXPECT_EQ(list.horizontalScrollBar()->value(), 0);
    // Proves that the list can be scrolled at all. Otherwise the position 0 above would say
    // nothing.
    QTest::keyClick(&list, Qt::Key_Right);
    EXPECT_GT(list.horizontalScrollBar()->value(), 0) << "the right arrow key doesn't scroll the list";
}

TEST_F(ListLooksTest, AToolTipShowsATitleThatIsCutOff) {
    // Gives five lines, as trimmed() removes the last line break. The angle brackets reveal
    // whether the tooltip escapes the title or treats it as markup.
    const QString longTitle = QString("A very long title with <tags>\n").repeated(5).trimmed();
    AddAsset(longTitle);
    AddAsset("Ash");
    auto& list = Open(UISection::Assets);
    EXPECT_EQ(GetToolTip(list, GetCellCenter(list, "Ash")), "") << "a tooltip repeats a text that is visible in full";
    // The escaping must come before the line breaks are replaced, or else the inserted tags would
    // be escaped too.
    const QString longTitleAsHtml = longTitle.toHtmlEscaped().replace("\n", "<br>\n");
    EXPECT_TRUE(GetToolTip(list, GetCellCenter(list, longTitle)).contains(longTitleAsHtml));
}

TEST_F(ListLooksTest, AToolTipListsTheErrorsOfAnAsset) {
    AddAsset("Ash");
    auto& list = Open(UISection::Assets);
    const auto errorIcon = list.model()->index(0, FindColumnByID(list, ColumnID::AssetErrorCountImg));
    // The qualified call runs Qt's own scrollTo even if the list class overrides it. The icon must
    // be inside the viewport before its center can serve as the mouse position.
    list.QTableView::scrollTo(errorIcon);
    // AddAsset sets just a title and a batch, so the missing country is among the errors of this
    // asset.
    EXPECT_TRUE(GetToolTip(list, list.visualRect(errorIcon).center()).contains(Env::rsc(Phrase::CountryMissing)));
}

TEST_F(ListLooksTest, TheRowUnderTheMouseIsTinted) {
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    // This pixel of the first row has no text.
    const QPoint background(list.viewport()->width() - 3, 2);
    // Each call renders the list again, so colors taken before and after the event can be
    // compared.
    const auto getBackgroundColor = [&] { return list.viewport()->grab().toImage().pixelColor(background); };
    const QColor normalColor = getBackgroundColor();
    // The mouse is at the left end of the row while the color is read at the right end, so the
    // tint must cover the row and not just the cell under the mouse.
    const QPoint inFirstRow(5, list.RowHeight() / 2);
    QHoverEvent hover(QEvent::HoverMove, inFirstRow, inFirstRow, {});
    QApplication::sendEvent(list.viewport(), &hover);
    EXPECT_NE(getBackgroundColor(), normalColor);
}

TEST_F(ListLooksTest, AnEmptyListShowsTheTextOfASearchWithoutHits) {
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    // Refreshes the pane explicitly after changing the search text, so that the image shows the
    // result of this search.
    const auto searchAndGrabList = [&](const char* text) {
        Find<QLineEdit>(window_.Window(), "searchField").setText(text);
        window_.CurrentPane()->Refresh();
        return list.viewport()->grab().toImage();
    };
    // No asset contains these words.
    EXPECT_NE(searchAndGrabList("xyzzy"), searchAndGrabList("plugh")) << "the list looks the same for both searches";
}

TEST_F(ListLooksTest, AnEmptyBatchHasAPlaceholderPicture) {
    Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    auto& list = Open(UISection::Batches);
    // Leaves out one pixel on each side, so that a line along the border of the cell can't pass
    // for a picture.
    const QRect thumbnail = list.visualRect(list.model()->index(0, 0)).adjusted(1, 1, -1, -1);
    const QImage image = list.viewport()->grab(thumbnail).toImage();
    // A picture is recognized by a center that differs from the corner. An evenly filled cell
    // would have the same color at both points.
    EXPECT_NE(image.pixel(image.rect().center()), image.pixel(0, 0)) << "the cell has only one color";
}

TEST_F(ListLooksTest, CopyingWithoutASelectedRowCopiesOnlyTheTitlesOfTheColumns) {
    Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    auto& list = Open(UISection::Batches);
    // Nothing has been selected since the list was opened. The titles form a single line, so a
    // line break in the clipboard would mean that a row follows them.
    list.copy();
    EXPECT_TRUE(Platform().clipboard.contains("Name"));
    EXPECT_FALSE(Platform().clipboard.contains('\n')) << "a batch is copied, although none is selected";
}

TEST_F(ListLooksTest, ArrowKeysAndSpaceChangeAStatusFilter) {
    // The Tab key visits the whole filter only once. Arrow keys move between its buttons.
    SampleCatalogue({.assets = 20}).Fill();
    Open(UISection::Assets);
    // The cast is unchecked, so the widget with this name must be an NSSegmentedControl.
    auto& status = static_cast<NSSegmentedControl&>(Find<QWidget>(Pane(), "status"));
    for (const auto* button : status.findChildren<QAbstractButton*>())
        EXPECT_EQ(button->focusPolicy(), Qt::NoFocus) << "the Tab key also visits this button";
    // The initial states are recorded instead of assumed, so the test holds whichever buttons are
    // on by default.
    const bool wasFirstOn = status.IsSelected(0), wasSecondOn = status.IsSelected(1);
    // Moves from the first button to the second without switching either. Space then toggles the
    // second one.
    QTest::keyClick(&status, Qt::Key_Right);
    QTest::keyClick(&status, Qt::Key_Space);
    EXPECT_EQ(status.IsSelected(0), wasFirstOn) << "the key has moved from the first button and changed it";
    EXPECT_EQ(status.IsSelected(1), !wasSecondOn);
}

TEST_F(ListLooksTest, AnArrowKeyChoosesTheNextViewOfAList) {
    SampleCatalogue({.assets = 20}).Fill();
    Open(UISection::Assets);
    auto& views = static_cast<NSSegmentedControl&>(Find<QWidget>(Pane(), "viewSelector"));
    ASSERT_EQ(views.SelectedSegment(), 0);
    // Unlike in the status filter, the arrow key alone changes the selection here, without Space.
    QTest::keyClick(&views, Qt::Key_Right);
    EXPECT_EQ(views.SelectedSegment(), 1);
}

TEST_F(ListLooksTest, TheMostImportantColumnsAreVisibleWithoutScrolling) {
    SampleCatalogue({.assets = 60, .sales = 200}).Fill();
    // Long texts in other columns could push the important ones out of view.
    FillAllColumnsOfFirstAsset();
    const auto statement = std::make_shared<Statement>();
    // A large amount in the royalty column makes its text, and possibly the column, wider than an
    // empty one.
    statement->Change([](StatementFields& f) {
        f.Status = StatementStatus::Imported;
        f.Actual_GrossRoyalty = 1234;
    });
    Dbs::Statements().AddOrUpdate(statement);

    // Pairs each section with the columns that must fit. A further section can be covered by
    // adding an entry here.
    const struct {
        UISection section;
        std::vector<ColumnID> importantColumns;
    } lists[] = {{UISection::Assets, {ColumnID::AssetErrorCountImg, ColumnID::AssetStatusStr}},
                 {UISection::Statements, {ColumnID::StatementActual_GrossRoyaltyStr}}};

    ForEachSiteAndWindowSize([&] {
        for (const auto& [section, importantColumns] : lists) {
            // Opened anew in each round, since a reference from an earlier round may belong to a
            // list with the columns of the other site.
            auto& list = Open(section);
            for (const ColumnID id : importantColumns) {
                const int column = FindColumnByID(list, id);
                // Compares with the width of the viewport, not of the window, because the sidebar
                // and scroll bars take space as well. The message names the column that doesn't
                // fit.
                EXPECT_LE(GetRightEdge(list, column), list.viewport()->width())
                    << list.model()->headerData(column, Qt::Horizontal).toString().toStdString();
            }
        }
    });
}

TEST_F(ListLooksTest, AtLeastTwentyLettersOfATitleAreVisible) {
    SampleCatalogue({.assets = 60, .sales = 200}).Fill();
    // Long texts in other columns could leave too little space for the title.
    FillAllColumnsOfFirstAsset();
    const auto asset = Dbs::Assets().AsList().front();
    // Returns an image of the title cell after giving the asset this title. The change must be
    // announced and processed before the row is looked up, and the lookup by title still works if
    // sorting has moved the row.
    const auto setTitleAndGrabCell = [&](NSVLTableView& list, const QString& title) {
        asset->SetTitle(title);
        Dbs::Assets().NotifyItemChanged(asset, true);
        ProcessChanges();
        const auto cell =
            list.model()->index(int(GetColumnTexts(list, "Title").indexOf(title)), FindColumn(list, "Title"));
        list.scrollTo(cell);
        return list.viewport()->grab(list.visualRect(cell)).toImage();
    };
    // If the column cut the title off before the twentieth letter, both images would show the same
    // text and be equal.
    ForEachSiteAndWindowSize([&] {
        auto& list = Open(UISection::Assets);
        // These titles differ from the twentieth letter on.
        EXPECT_NE(setTitleAndGrabCell(list, "Fresh blades of grass after the rain"),
                  setTitleAndGrabCell(list, "Fresh blades of grapes after the rain"))
            << "the titles look the same";
    });
}

TEST_F(ListLooksTest, InANarrowWindowATitleIsNotCutOffForAStatusThatStaysHidden) {
    constexpr int ReadableWidth = 120;
    SampleCatalogue({.assets = 60, .sales = 200}).Fill();
    FillAllColumnsOfFirstAsset();
    // The domain and window size must be set before the list is opened, because its columns depend
    // on them.
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    window_.Window().resize(1024, 768);
    auto& list = Open(UISection::Assets);
    EXPECT_GE(list.columnWidth(FindColumn(list, "Title")), ReadableWidth);
}

TEST_F(ListLooksTest, ATitleThatJustFitsItsColumnIsOnOneLine) {
    const QString title = "Autumn walk";
    const QFont font = window_.Window().font();
    // The height has room for three lines, so that the width alone decides whether the title is
    // broken.
    const qreal width = CellTextPainter::MeasureWidth(title, font), height = 3 * QFontMetricsF(font).height();
    CellTextPainter painter;
    // A result of 0 means that there is no second line. With one pixel less, the second line must
    // start at a later letter.
    EXPECT_EQ(painter.FindSecondLineStart(title, font, {width, height}), 0);
    EXPECT_GT(painter.FindSecondLineStart(title, font, {width - 1, height}), 0);
}

TEST_F(ListLooksTest, TheStatusStaysVisibleWhenTheUserAddsAColumn) {
    // The status is the last column, so an additional one could push it out of view. Other columns must get narrower
    // instead. This is most difficult in accounts of the agency's site Quarrin, which have wider columns, and if each
    // column contains a text.
    SampleCatalogue({.assets = 60, .sales = 200}).Fill();
    FillAllColumnsOfFirstAsset();
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    window_.Window().resize(1440, 900);

    // Leave the list of assets, and store another column for it. The list has this column when it is opened again.
    Open(UISection::History);
    constexpr int NewColumn = 5;
    Dbs::Options().EditViewSettings(ViewSectionID::Assets, [](ViewSection& section) {
        section.Settings.Active().Columns.Insert(NewColumn, ViewColumn(ColumnID::AssetRoyaltyStr));
    });
    auto& list = Open(UISection::Assets);
    // Confirms that the reopened list has picked up the stored column. Without it, the check of
    // the status below would not test the harder case.
    ASSERT_EQ(FindColumn(list, "Royalty"), NewColumn);
    EXPECT_LE(GetRightEdge(list, FindColumn(list, "Status")), list.viewport()->width())
        << "the user must scroll to see the status";
}

TEST_F(ListLooksTest, AFrameMarksTheCurrentRowAfterCtrlAndAnArrowKey) {
    // With Ctrl, arrow keys move to another row without selecting it, and Space adds this row to the selection.
    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    // The theme is shared by the whole program, so the guard above restores it even when an ASSERT
    // ends the test early.
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    const auto isFramed = [&](int row) {
        // Reads a pixel on the top edge of the row, where a frame would be drawn, and compares it
        // with the accent color of the theme that is active at that moment.
        const QPoint edge(100, list.rowViewportPosition(row));
        return list.viewport()->grab().toImage().pixelColor(edge) == Theme::Current().AccentText;
    };
    for (const bool isDark : {false, true}) {
        SCOPED_TRACE(isDark ? "dark theme" : "light theme");
        Theme::SetDark(isDark);
        const QPoint inSecondRow = list.visualRect(list.model()->index(1, 0)).center();
        // A click without modifiers selects this row alone, which also clears the selection left
        // by the round with the light theme.
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, inSecondRow);
        ASSERT_TRUE(RunUntil([&] { return list.hasFocus(); }));
        EXPECT_FALSE(isFramed(1)) << "after a click there should be no frame, since the user works with the mouse";
        // The current row moves from 1 to 2 and then to 3, while row 1 remains selected. Space
        // below therefore gives the selection 1 and 3.
        QTest::keyClick(&list, Qt::Key_Down, Qt::ControlModifier);
        QTest::keyClick(&list, Qt::Key_Down, Qt::ControlModifier);
        EXPECT_TRUE(isFramed(3));
        EXPECT_FALSE(isFramed(2)) << "the frame is still around the previous row";
        QTest::keyClick(&list, Qt::Key_Space, Qt::ControlModifier);
        EXPECT_EQ(list.SelectedRows(), (std::vector{1, 3}));
    }
}

TEST_F(ListLooksTest, SpaceAndReturnSortTheListByTheFocusedHeader) {
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    auto& header = list.Header();
    const int titleColumn = FindColumn(list, "Title");
    EXPECT_EQ(header.GetAccessibleCell(titleColumn)->text(QAccessible::Name), "Title")
        << "screen readers get no name for the header";
    FocusHeader(list, titleColumn);
    QTest::keyClick(&header, Qt::Key_Space);
    // The new order is read from the list below, so pending changes must be processed first.
    ProcessChanges();
    EXPECT_EQ(header.sortIndicatorSection(), titleColumn);
    const QStringList titles = GetColumnTexts(list, "Title");
    // Compares by the rules of the locale, as a plain comparison of character codes may order
    // titles differently. Equal neighbors count as sorted.
    EXPECT_TRUE(std::ranges::is_sorted(titles, [](auto& a, auto& b) { return a.localeAwareCompare(b) < 0; }));
    // The list is already sorted by this header in ascending order, so another key press on it
    // must reverse the direction.
    QTest::keyClick(&header, Qt::Key_Return);
    EXPECT_EQ(header.sortIndicatorOrder(), Qt::DescendingOrder) << "the second key doesn't reverse the order";
}

TEST_F(ListLooksTest, ShiftF10OpensTheMenuOfTheFocusedHeader) {
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    FocusHeader(list, FindColumn(list, "Title"));
    // The key press is passed as a function, so that ChooseFromMenu can trigger the menu itself
    // and then pick the entry.
    ChooseFromMenu([&] { QTest::keyClick(&list.Header(), Qt::Key_F10, Qt::ShiftModifier); }, {"Remove Column"});
    // FindColumn gives a negative number if no column has this title, which shows that the right
    // column is gone.
    EXPECT_LT(FindColumn(list, "Title"), 0) << "the menu has removed another column than the focused one";
}

TEST_F(ListLooksTest, TheListScrollsToTheFocusedHeader) {
    SampleCatalogue({.assets = 20}).Fill();
    window_.Window().resize(1024, 640);
    auto& list = Open(UISection::Assets);
    auto& header = list.Header();
    FocusHeader(list, 0);
    // A first column of 2000 pixels is wider than the whole window, so the last header is
    // certainly out of view before the End key is pressed.
    header.resizeSection(0, 2000);
    ProcessChanges();
    QTest::keyClick(&header, Qt::Key_End);
    constexpr int MinVisibleWidth = 20;
    // The last header must begin at least 20 pixels before the right border. In a viewport of 800
    // pixels, its left edge may be at 780 at most.
    EXPECT_LE(header.sectionViewportPosition(header.count() - 1), header.viewport()->width() - MinVisibleWidth)
        << "the last header is out of view";
}

TEST_F(ListLooksTest, DeleteInAHeaderDoesNotDeleteTheSelectedAsset) {
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    // With a selected asset, the Delete key would have something to delete if the header passed it
    // on to the list.
    list.SelectRow(3);
    FocusHeader(list, 0);
    QTest::keyClick(&list.Header(), Qt::Key_Delete);
    // Deleting could show up as a dialog or as a question, so both records must stay empty.
    EXPECT_EQ(Platform().openedDialogs, QStringList());
    EXPECT_EQ(Platform().questions, QStringList()) << "the program asks whether to delete the asset";
}

TEST_F(ListLooksTest, TheHistoryMarksFailures) {
    Dbs::History().Add(HistoryItem(HistoryItemType::AssetImport), "Error: Invalid file");
    Dbs::History().Add(HistoryItem(HistoryItemType::AssetImport), "Imported");
    auto& list = Open(UISection::History);
    // Finds the row by its result text, so the order of the two items in the list doesn't matter.
    // The mark is read as data of the model and not from pixels.
    const auto isMarked = [&](const QString& result) {
        const int row = int(GetColumnTexts(list, "Result").indexOf(result));
        return list.model()->index(row, FindColumn(list, "Result")).data(GridModel::FailureRole).toBool();
    };
    EXPECT_TRUE(isMarked("Error: Invalid file"));
    EXPECT_FALSE(isMarked("Imported"));
}

TEST_F(ListLooksTest, TheHistoryShowsAShortDurationAsLessThanASecond) {
    Dbs::History().Add(HistoryItem(HistoryItemType::AssetImport), "Imported");
    // The item is finished right after its creation, so its duration is under a second, and back()
    // is the item just added.
    EXPECT_EQ(Dbs::History().AsList().back()->DurationStr(), "< 1 s");
}

TEST_F(ListLooksTest, ASectionThatFailedToOpenCanBeClickedAgain) {
    SourceListView sidebar;
    int attempts = 0;
    const auto openSection = [&] {
        // Counted before the exception is thrown, so that failed attempts are included.
        ++attempts;
        throw Exception("Failed");
    };
    sidebar.DataSource().AddGroup({}).AddItem({}, "Assets", openSection);
    sidebar.ReloadAndExpandAll();
    // The first row is the title of the group.
    constexpr int AssetsRow = 1;
    sidebar.SelectRow(AssetsRow);
    // Selects the same row once more. The section must be opened again although the row was chosen
    // before, and this line is reached just if the exception of the first attempt doesn't leave
    // SelectRow.
    sidebar.SelectRow(AssetsRow);
    EXPECT_EQ(attempts, 2);
}

} // namespace

} // namespace Velmora
