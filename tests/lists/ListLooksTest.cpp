#include "agency/Statements.h"
#include "appkit/NSSegmentedControl.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "desktop/ListsTest.h"
#include "desktop/Menus.h"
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

using ListLooksTest = ListsTest;

TEST_F(ListLooksTest, EveryColumnIsAtFirstWideEnoughForItsHeader) {
    SampleCatalogue({.assets = 20}).Fill();
    window_.Window().resize(1024, 640);
    for (const UISection section : {UISection::Batches, UISection::Assets, UISection::Sales}) {
        auto& header = Open(section).Header();
        for (int column = 0; column < header.count(); ++column) {
            const QString headerText = header.model()->headerData(column, Qt::Horizontal).toString();
            EXPECT_GT(header.sectionSize(column), header.fontMetrics().horizontalAdvance(headerText) + 16)
                << headerText.toStdString();
        }
    }
}

TEST_F(ListLooksTest, SelectingARowDoesNotScrollTheListSideways) {
    SampleCatalogue({.assets = 20}).Fill();
    window_.Window().resize(1024, 640);
    auto& list = Open(UISection::Assets);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {list.viewport()->width() - 2, 5});
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(list.SelectedRows(), std::vector{1});
    EXPECT_EQ(list.horizontalScrollBar()->value(), 0);
    QTest::keyClick(&list, Qt::Key_Right);
    EXPECT_GT(list.horizontalScrollBar()->value(), 0);
}

TEST_F(ListLooksTest, ToolTipsShowTextsThatAreCutOffAndTheErrorsOfAnAsset) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const QString longTitle = QString("A very long title with <tags>\n").repeated(5).trimmed();
    for (const QString& title : {longTitle, QString("Ash")}) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.Title = title;
            f.BatchID = batch->ID();
        });
        Dbs::Assets().AddOrUpdate(asset, true);
    }
    auto& list = Open(UISection::Assets);
    /// Returns the text of the tooltip, or an empty text if none is shown.
    const auto getToolTip = [&](QPoint position) {
        QHelpEvent event(QEvent::ToolTip, position, list.viewport()->mapToGlobal(position));
        QApplication::sendEvent(list.viewport(), &event);
        return QToolTip::isVisible() ? QToolTip::text() : QString();
    };
    EXPECT_EQ(getToolTip(GetCellCenter(list, "Ash")), "");
    EXPECT_TRUE(getToolTip(GetCellCenter(list, longTitle)).contains(longTitle.toHtmlEscaped().replace("\n", "<br>\n")));

    const auto& model = static_cast<const GridModel&>(*list.model());
    int column = 0;
    while (model.Column(column).ID != ColumnID::AssetErrorCountImg)
        ++column;
    const auto errors = model.index(0, column);
    list.QTableView::scrollTo(errors);
    EXPECT_TRUE(getToolTip(list.visualRect(errors).center()).contains(Env::rsc(Phrase::CountryMissing)));
}

TEST_F(ListLooksTest, TheRowUnderTheMouseIsTintedAndASearchWithoutHitsShowsItsText) {
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    const QPoint position(5, list.RowHeight() / 2), emptyPixel(list.viewport()->width() - 3, 2);
    const auto grabList = [&] { return list.viewport()->grab().toImage(); };
    const QColor before = grabList().pixelColor(emptyPixel);
    QHoverEvent hover(QEvent::HoverMove, position, position, {});
    QApplication::sendEvent(list.viewport(), &hover);
    EXPECT_NE(grabList().pixelColor(emptyPixel), before);

    const auto search = [&](const char* text) {
        Find<QLineEdit>(window_.Window(), "searchField").setText(text);
        window_.CurrentPane()->Refresh();
        return grabList();
    };
    EXPECT_NE(search("xyzzy"), search("plugh")) << "the text for a search without hits doesn't contain the search";
}

TEST_F(ListLooksTest, AnEmptyBatchHasAPlaceholderPictureAndCopyingNoRowCopiesTheHeaders) {
    Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    auto& list = Open(UISection::Batches);
    const QRect cell = list.visualRect(list.model()->index(0, 0)).adjusted(1, 1, -1, -1);
    const QImage shown = list.viewport()->grab(cell).toImage();
    EXPECT_NE(shown.pixel(shown.rect().center()), shown.pixel(0, 0)) << "the cell has no picture";

    list.copy();
    EXPECT_TRUE(Platform().clipboard.contains("Name") && !Platform().clipboard.contains('\n'));
}

TEST_F(ListLooksTest, TheTabKeyFocusesAGroupOfSegmentsAsAWhole) {
    SampleCatalogue({.assets = 20}).Fill();
    Open(UISection::Assets);
    auto& status = static_cast<NSSegmentedControl&>(Find<QWidget>(Pane(), "status"));
    for (const auto* segment : status.findChildren<QAbstractButton*>())
        EXPECT_EQ(segment->focusPolicy(), Qt::NoFocus);
    const bool first = status.IsSelected(0), second = status.IsSelected(1);
    QTest::keyClick(&status, Qt::Key_Right);
    QTest::keyClick(&status, Qt::Key_Space);
    EXPECT_EQ(std::pair(status.IsSelected(0), status.IsSelected(1)), std::pair(first, !second));

    auto& views = static_cast<NSSegmentedControl&>(Find<QWidget>(Pane(), "viewSelector"));
    QTest::keyClick(&views, Qt::Key_Right);
    EXPECT_EQ(views.SelectedSegment(), 1);
}

TEST_F(ListLooksTest, TheMostImportantColumnsAreVisibleWithoutScrolling) {
    SampleCatalogue({.assets = 60, .sales = 200}).Fill();
    const auto statement = std::make_shared<Statement>();
    statement->Change([](StatementFields& f) {
        f.Status = StatementStatus::Imported;
        f.Actual_GrossRoyalty = 1234;
    });
    Dbs::Statements().AddOrUpdate(statement);

    const struct {
        UISection section;
        std::vector<ColumnID> columns;
    } lists[] = {{UISection::Assets, {ColumnID::AssetErrorCountImg, ColumnID::AssetStatusStr}},
                 {UISection::Statements, {ColumnID::StatementActual_GrossRoyaltyStr}}};

    // Fill the columns to the left of the status, so that they need more space.
    const auto asset = Dbs::Assets().AsList().front();
    asset->Change([](AssetFields& f) {
        f.MasterID = "480000192";
        f.CollectionCode = "ATL";
        f.Status = AssetStatus::Active;
        f.AddedAt = DateTime(2026, 12, 30);
        f.ShootDate = f.RawUploadedAt = f.AddedAt;
    });
    const auto grabTitleCell = [&](NSVLTableView& list, const QString& title) {
        asset->SetTitle(title);
        Dbs::Assets().NotifyItemChanged(asset, true);
        ProcessChanges();
        const auto cell =
            list.model()->index(int(GetColumnTexts(list, "Title").indexOf(title)), FindColumn(list, "Title"));
        list.scrollTo(cell);
        return list.viewport()->grab(list.visualRect(cell)).toImage();
    };
    for (const bool isQuarrin : {false, true})
        for (const QSize size : {QSize(1366, 768), QSize(1440, 900)}) {
            SCOPED_TRACE(testing::Message() << (isQuarrin ? "Quarrin" : "Lumbre") << ", " << size.width());
            Dbs::Admin().Change(
                [&](AdminFields& f) { f.Domain = isQuarrin ? Literals::QuarrinDomain.toString() : ""; });
            window_.Window().resize(size);
            for (const auto& [section, columns] : lists) {
                auto& list = Open(section);
                const auto& model = static_cast<const GridModel&>(*list.model());
                for (const ColumnID id : columns) {
                    int column = 0;
                    while (model.Column(column).ID != id)
                        ++column;
                    EXPECT_LE(list.columnViewportPosition(column) + list.columnWidth(column), list.viewport()->width())
                        << model.Column(column).Caption().toStdString();
                }
            }
            auto& list = Open(UISection::Assets);
            EXPECT_NE(grabTitleCell(list, "Fresh blades of grass after the rain"),
                      grabTitleCell(list, "Fresh blades of grapes after the rain"))
                << "the titles look the same, so less than 20 letters are visible";
        }

    Open(UISection::Statements);
    Dbs::Options().ChangeView(ViewSectionID::Assets, [](ViewSection& section) {
        section.Settings.Active().Columns.Insert(5, ViewColumn(ColumnID::AssetRoyaltyStr));
    });
    auto& list = Open(UISection::Assets);
    ASSERT_EQ(FindColumn(list, "Royalty"), 5);
    const int status = FindColumn(list, "Status");
    EXPECT_LE(list.columnViewportPosition(status) + list.columnWidth(status), list.viewport()->width())
        << "with one more column, the status is out of view";
}

TEST_F(ListLooksTest, AFrameMarksTheCurrentRowAfterCtrlAndAnArrowKey) {
    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    SampleCatalogue({.assets = 20}).Fill();
    auto& list = Open(UISection::Assets);
    const auto isFramed = [&](int row) {
        const QPoint edge(100, list.rowViewportPosition(row));
        return list.viewport()->grab().toImage().pixelColor(edge) == Theme::Current().AccentText;
    };
    const auto click = [&](int row) {
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualRect(list.model()->index(row, 0)).center());
    };
    for (const bool isDark : {false, true}) {
        Theme::SetDark(isDark);
        click(1);
        ASSERT_TRUE(RunUntil([&] { return list.hasFocus(); }));
        EXPECT_FALSE(isFramed(1)) << "after a click there should be no frame, since the user works with the mouse";
        QTest::keyClick(&list, Qt::Key_Down, Qt::ControlModifier);
        QTest::keyClick(&list, Qt::Key_Down, Qt::ControlModifier);
        EXPECT_TRUE(isFramed(3) && !isFramed(2));
        QTest::keyClick(&list, Qt::Key_Space, Qt::ControlModifier);
        EXPECT_EQ(list.SelectedRows(), (std::vector{1, 3}));
    }
}

TEST_F(ListLooksTest, ColumnHeadersCanBeUsedWithTheKeyboard) {
    SampleCatalogue({.assets = 20}).Fill();
    window_.Window().resize(1024, 640);
    auto& list = Open(UISection::Assets);
    auto& header = list.Header();
    list.SelectRow(3);
    list.setFocus();
    QTest::keyClick(&list, Qt::Key_Tab, Qt::ShiftModifier);
    ASSERT_TRUE(RunUntil([&] { return header.hasFocus(); }));

    const int title = FindColumn(list, "Title");
    EXPECT_EQ(header.GetAccessibleCell(title)->text(QAccessible::Name), "Title")
        << "screen readers get no name for the header";
    for (int column = 0; column < title; ++column)
        QTest::keyClick(&header, Qt::Key_Right);
    QTest::keyClick(&header, Qt::Key_Space);
    ProcessChanges();
    EXPECT_EQ(header.sortIndicatorSection(), title);
    QStringList titles = GetColumnTexts(list, "Title");
    EXPECT_TRUE(std::ranges::is_sorted(titles, [](auto& a, auto& b) { return a.localeAwareCompare(b) < 0; }));
    QTest::keyClick(&header, Qt::Key_Return);
    EXPECT_EQ(header.sortIndicatorOrder(), Qt::DescendingOrder);

    ChooseFromMenu([&] { QTest::keyClick(&header, Qt::Key_F10, Qt::ShiftModifier); }, {"Remove Column"});
    EXPECT_EQ(FindColumn(list, "Title"), -1) << "the menu has removed another column than the focused one";

    header.resizeSection(0, 2000);
    ProcessChanges();
    QTest::keyClick(&header, Qt::Key_End);
    EXPECT_LE(header.sectionViewportPosition(header.count() - 1), header.viewport()->width() - 20)
        << "the focused header is out of view";
    QTest::keyClick(&header, Qt::Key_Delete);
    EXPECT_EQ(Platform().openedDialogs, QStringList()) << "Delete in the header acted on the selected asset";
}

TEST_F(ListLooksTest, TheHistoryMarksFailuresAndShowsShortDurationsAsLessThanASecond) {
    Dbs::History().Add(HistoryItem(HistoryItemType::AssetImport), "Error: Invalid file");
    Dbs::History().Add(HistoryItem(HistoryItemType::AssetImport), "Imported");
    auto& list = Open(UISection::History);
    for (const QString result : {"Error: Invalid file", "Imported"}) {
        const auto cell =
            list.model()->index(int(GetColumnTexts(list, "Result").indexOf(result)), FindColumn(list, "Result"));
        EXPECT_EQ(cell.data(GridModel::FailureRole).toBool(), result != "Imported");
    }
    EXPECT_EQ(Dbs::History().AsList().back()->DurationStr(), "< 1 s");
}

TEST_F(ListLooksTest, ASectionThatFailedToOpenCanBeClickedAgain) {
    SourceListView sidebar;
    int attemptCount = 0;
    sidebar.DataSource().AddGroup({}).AddItem({}, "Assets", [&] {
        ++attemptCount;
        throw Exception("Failed");
    });
    sidebar.ReloadAndExpandAll();
    sidebar.SelectRow(1);
    sidebar.SelectRow(1);
    EXPECT_EQ(attemptCount, 2);
}

} // namespace

} // namespace Velmora
