#include "lists/GridVM.h"

#include "desktop/Menus.h"
#include "runtime/AppEvent.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

#include <QContextMenuEvent>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

namespace Velmora {

namespace {

/// A simple record, so that these tests don't depend on the real ones.
struct NoteFields : PersistableObject {
    QUuid ID = QUuid::createUuid();
    QString Text = {};
    qint32 Count = 0;

    void PersistData(BinaryWriter&) const {}

    bool UnpersistData(BinaryReader&) { return true; }

    bool operator==(const NoteFields&) const = default;
};

class Note : public Record<NoteFields> {
public:
    using Record::Record;
};

using NotePtr = std::shared_ptr<Note>;

class Notes : public PersistableRootCollection<Note> {
public:
    QString NameForFile() const override { return "Notes"; }

    PersistID FileFormat() const override { return PersistID::Make(6); }

    NotePtr Add(const QString& text, int count = 0) {
        const auto note = std::make_shared<Note>();
        note->Change([&](NoteFields& f) {
            f.Text = text;
            f.Count = count;
        });
        Put(note);
        NotifyItemAdded(note, true);
        return note;
    }

    void Remove(const NotePtr& note) {
        Take(note->Data().ID);
        NotifyItemRemoved(note, true);
    }
};

/// Notes have no columns of their own, so their list uses those of batches. At first, it has only the first two.
constexpr ColumnID TextColumnID = ColumnID::BatchName, NumberColumnID = ColumnID::BatchAssetCount,
                   ThirdColumnID = ColumnID::BatchNote;

/// The number of a damaged record. Its cell can't be read.
constexpr int DamagedNumber = -1;

CellValue GetCellValue(ColumnID column, const Note& note) {
    if (note.Data().Count == DamagedNumber && column == NumberColumnID)
        throw Exception("A bad record");
    return column == TextColumnID ? CellValue(note.Data().Text) : CellValue(note.Data().Count);
}

class NoteGrid final : public GridVM<Note> {
public:
    NoteGrid(NSVLTableView& table, Notes& notes, FilterCallback filter = nullptr)
        : GridVM(table, ViewSectionID::Batches, std::move(filter)) {
        SetRecordSource(notes);
    }

    /// The texts of the notes that a double click has opened.
    QStringList openedNotes;

protected:
    bool PassesFilter(const Note& note, const Velmora::FilterData& filter) const override {
        return filter.FindsAllWords([&](const QString& word) { return filter.StringContains(note.Data().Text, word); });
    }

    FastSort<Note> Sorter(int direction, const QString& property) const override {
        if (property == "Name")
            return {direction, [](const Note& note) { return SortKey(note.Data().Text); }};
        return {direction,
                [](const Note& note) { return SortKey(std::get<qint32>(GetCellValue(NumberColumnID, note))); }};
    }

    ColumnMenu HeaderContextMenuItems() const override { return {TextColumnID, ThirdColumnID}; }

    void DoubleAction(const NotePtr& note) override { openedNotes << note->Data().Text; }
};

/// Does each action of a user in a list and in a plain Qt table with the same rows, and checks that both then have the
/// same selection.
class SelectionComparison {
public:
    /// `getSelectedTexts` returns the texts of the records that the list reports as selected.
    SelectionComparison(NSVLTableView& list, std::function<QStringList()> getSelectedTexts)
        : tables_{&list, &qtTable_}, getSelectedTexts_(std::move(getSelectedTexts)) {
        // The rows of the plain table must be in the same places.
        qtTable_.setModel(list.model());
        qtTable_.setSelectionBehavior(QTableView::SelectRows);
        qtTable_.setEditTriggers(QTableView::NoEditTriggers);
        qtTable_.horizontalHeader()->setFixedHeight(list.Header().height());
        qtTable_.verticalHeader()->setMinimumSectionSize(list.RowHeight());
        qtTable_.verticalHeader()->setDefaultSectionSize(list.RowHeight());
        qtTable_.resize(list.size());
        qtTable_.show();
        keyboard_.show();
    }

    void ClickRow(int row, Qt::KeyboardModifiers modifiers = {}) {
        SendMouseEvent(QEvent::MouseButtonPress, row, modifiers);
        SendMouseEvent(QEvent::MouseButtonRelease, row, modifiers);
        Check();
    }

    /// Presses the mouse button in the first of these rows, moves the mouse to the next two, and releases the button in
    /// the last one.
    void Drag(std::array<int, 4> rows, Qt::KeyboardModifiers modifiers) {
        // In Qt 6.8, the plain table forgets where a drag with Ctrl began, so don't drag with Ctrl.
        if (QT_VERSION >= QT_VERSION_CHECK(6, 8, 0))
            modifiers &= ~Qt::ControlModifier;
        SendMouseEvent(QEvent::MouseButtonPress, rows[0], modifiers);
        SendMouseEvent(QEvent::MouseMove, rows[1], modifiers);
        Check();
        SendMouseEvent(QEvent::MouseMove, rows[2], modifiers);
        SendMouseEvent(QEvent::MouseButtonRelease, rows[3], modifiers);
        Check();
    }

    void PressKey(Qt::Key key, Qt::KeyboardModifiers modifiers) {
        actions_ << QKeySequence(modifiers | key).toString();
        SetHeldModifiers(modifiers);
        for (auto* table : tables_)
            QTest::keyClick(table, key, modifiers);
        Check();
    }

private:
    /// From Qt 6.8 on, the plain table also asks the keyboard which modifier keys are held. Only an event for a window
    /// sets them.
    void SetHeldModifiers(Qt::KeyboardModifiers modifiers) {
        QTest::keyPress(keyboard_.windowHandle(), Qt::Key_F35, modifiers);
    }

    void SendMouseEvent(QEvent::Type type, int row, Qt::KeyboardModifiers modifiers) {
        actions_ << QStringLiteral("%1 %2").arg(QVariant::fromValue(type).toString()).arg(row)
                        + QKeySequence(int(modifiers)).toString();
        SetHeldModifiers(modifiers);
        for (auto* table : tables_) {
            const QPoint position(20, table->rowHeight(0) * row + 5);
            const auto button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
            const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
            QMouseEvent event(type, position, table->viewport()->mapToGlobal(position), button, buttons, modifiers);
            QApplication::sendEvent(table->viewport(), &event);
        }
    }

    void Check() const {
        QStringList selectedTexts[2];
        for (int i = 0; i < 2; ++i)
            for (int row = 0; row < tables_[i]->model()->rowCount(); ++row)
                if (tables_[i]->selectionModel()->isRowSelected(row))
                    selectedTexts[i] << tables_[i]->model()->index(row, 0).data().toString();
        ASSERT_EQ(getSelectedTexts_(), selectedTexts[0]) << qPrintable(actions_.join(", "));
        ASSERT_EQ(selectedTexts[0], selectedTexts[1]) << qPrintable(actions_.join(", "));
    }

    QTableView qtTable_;
    QTableView* const tables_[2];
    QWidget keyboard_;
    std::function<QStringList()> getSelectedTexts_;
    /// What has been done so far, for the message of a failed check.
    QStringList actions_;
};

/// The list shows notes, each with a text and a number. At first, it is sorted by text.
class GridVMTest : public TestWorld {
protected:
    /// The columns of the list.
    static constexpr int TextColumn = 0, NumberColumn = 1;
    /// A width of the list in which its columns don't fit.
    static constexpr int NarrowWidth = 60;

    GridVMTest() {
        Dbs::Options().EditViewSettings(ViewSectionID::Batches, [](ViewSection& section) {
            auto& columns = section.Settings.Active().Columns;
            constexpr int Ascending = 1;
            columns.Columns = {ViewColumn(TextColumnID, Ascending), ViewColumn(NumberColumnID)};
        });
        table.resize(500, 400);
        table.show();
    }

    QStringList GetRowTexts() {
        QStringList rows;
        for (int row = 0; row < table.model()->rowCount(); ++row)
            rows << table.model()->index(row, 0).data().toString();
        return rows;
    }

    QStringList GetSelectedTexts(NoteGrid& grid) {
        QStringList texts;
        for (const auto& note : grid.SelectedItems())
            texts << note->Data().Text;
        return texts;
    }

    /// Waits until the notes have reported their changes and the list shows them.
    void ProcessChanges() {
        clock.Advance(200);
        ProcessDueEvents();
    }

    void ClickHeader(int column) {
        auto& header = table.Header();
        QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, {header.sectionViewportPosition(column) + 10, 10});
    }

    QPoint GetRowCenter(int row) const { return table.visualRect(table.model()->index(row, 0)).center(); }

    void ClickRow(int row, Qt::KeyboardModifiers modifiers = {}) {
        QTest::mouseClick(table.viewport(), Qt::LeftButton, modifiers, GetRowCenter(row));
    }

    void SendSecondClickOfDoubleClick(int row) {
        const QPoint position = GetRowCenter(row);
        QMouseEvent event(QEvent::MouseButtonDblClick, position, table.viewport()->mapToGlobal(position),
                          Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(table.viewport(), &event);
    }

    void PressMenuKey() {
        QContextMenuEvent event(QContextMenuEvent::Keyboard, {}, {});
        QApplication::sendEvent(&table, &event);
    }

    void ChooseFitColumns() {
        ChooseFromMenu([&] { RightClick(*table.Header().viewport(), {5, 5}); }, {"Fit Columns to Width"});
    }

    /// Adds a third column to the stored view. The next list will have it.
    static void AddThirdColumn() {
        Dbs::Options().EditViewSettings(ViewSectionID::Batches, [](ViewSection& section) {
            section.Settings.Active().Columns.Columns.emplace_back(ThirdColumnID);
        });
    }

    void Rename(const NotePtr& note, const QString& text) {
        note->Change([&](NoteFields& f) { f.Text = text; });
        notes.NotifyItemChanged(note, true);
        ProcessChanges();
    }

    ManualClock clock;
    Notes notes;
    QString search;
    NSVLTableView table;
};

/// The list has a hundred numbered notes, more than fit into its window.
class GridScrollingTest : public GridVMTest {
protected:
    /// The list inserts a few new rows one by one. If there are more than a hundred, it reloads itself instead.
    static constexpr int FewRows = 5, EnoughRowsForAReload = 150;

    GridScrollingTest() {
        for (int number = 0; number < 100; ++number)
            notes.Add(GetText(number));
        grid.UpdateContent();
        WaitForList();
    }

    static QString GetText(int number) { return QStringLiteral("n %1").arg(number, 3, 10, QChar('0')); }

    int FindRow(int number) { return int(GetRowTexts().indexOf(GetText(number))); }

    /// Returns the distance of a note from the top of the view.
    int GetPosition(int number) { return table.rowViewportPosition(FindRow(number)); }

    /// Scrolls until this note is the top row. A few pixels of it are out of view.
    void ScrollTo(int number) { table.ScrollRowTo(FindRow(number), -7); }

    void SelectNote(int number) { ClickRow(FindRow(number)); }

    void SendHoverEvent(QEvent::Type type, QPoint position) {
        QHoverEvent hover(type, QPointF(position), {}, {});
        QApplication::sendEvent(table.viewport(), &hover);
    }

    /// Moves the mouse from the left edge of the list to this note.
    void MoveMouseTo(int number) {
        const QPoint position = GetRowCenter(FindRow(number));
        SendHoverEvent(QEvent::HoverEnter, {0, position.y()});
        SendHoverEvent(QEvent::HoverMove, position);
    }

    void MoveMouseAway() {
        QHoverEvent leave(QEvent::HoverLeave, {}, {}, {});
        QApplication::sendEvent(table.viewport(), &leave);
    }

    void AddNote(int number) {
        notes.Add(GetText(number));
        WaitForList();
    }

    void RemoveNote(int number) {
        for (const auto& note : notes.AsList())
            if (note->Data().Text == GetText(number))
                notes.Remove(note);
    }

    /// Adds notes at the top of the list, far above the visible rows, and removes one there.
    void AddAndRemoveRowsAtTop(int addedCount) {
        for (int i = 0; i < addedCount; ++i)
            notes.Add("a " + QString::number(i));
        RemoveNote(removedCount_++);
        WaitForList();
    }

    void WaitForList() {
        clock.Advance(200);
        ASSERT_TRUE(RunUntil([&] { return grid.IsComplete() && grid.ItemCount() == int(notes.Count()); }));
    }

    NoteGrid grid{table, notes};

private:
    int removedCount_ = 0;
};

TEST_F(GridVMTest, AShortListIsSortedAndCompleteAsSoonAsUpdateContentReturns) {
    for (const char* text : {"oak", "ash", "beech"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    int changeCount = 0;
    const Connection onChanged = grid.Changed.connect([&] { ++changeCount; });
    grid.UpdateContent();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "beech", "oak"}));
    EXPECT_EQ(changeCount, 1) << "the list hasn't reported its change exactly once";
}

TEST_F(GridVMTest, AListShowsOnlyTheRecordsThatPassTheFilter) {
    for (const char* text : {"oak", "ash", "beech"})
        notes.Add(text);
    search = "a";
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
    grid.UpdateContent();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "oak"}));
}

TEST_F(GridVMTest, AClickOnAHeaderSortsTheListAndTheNextClickReversesTheOrder) {
    notes.Add("oak", 1);
    notes.Add("ash", 3);
    notes.Add("elm", 2);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickHeader(NumberColumn);
    EXPECT_EQ(GetRowTexts(), (QStringList{"oak", "elm", "ash"}));
    EXPECT_TRUE(table.Header().isSortIndicatorShown());
    EXPECT_EQ(table.Header().sortIndicatorSection(), NumberColumn);
    EXPECT_EQ(table.Header().sortIndicatorOrder(), Qt::AscendingOrder);
    ClickHeader(NumberColumn);
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "elm", "oak"}));
}

TEST_F(GridVMTest, AListHasTheSameOrderWhenItIsOpenedAgain) {
    notes.Add("oak", 1);
    notes.Add("ash", 2);
    {
        NoteGrid grid(table, notes);
        grid.UpdateContent();
        ASSERT_EQ(GetRowTexts(), (QStringList{"ash", "oak"}));
        ClickHeader(NumberColumn);
    }
    NoteGrid reopenedGrid(table, notes);
    reopenedGrid.UpdateContent();
    EXPECT_EQ(GetRowTexts(), (QStringList{"oak", "ash"}));
    EXPECT_TRUE(Dbs::Options().DiskDirty()) << "the order won't be saved for the next start of the program";
}

TEST_F(GridVMTest, TheSameRecordsStaySelectedWhenARowIsAddedAboveThemOrTheListIsSorted) {
    for (const char* text : {"birch", "elm", "oak"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickRow(1);
    ClickRow(2, Qt::ControlModifier);
    ASSERT_EQ(GetSelectedTexts(grid), (QStringList{"elm", "oak"}));

    notes.Add("ash");
    ProcessChanges();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "birch", "elm", "oak"}))
        << "the new record isn't where it belongs in this order";
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"elm", "oak"}));

    ClickHeader(TextColumn);
    EXPECT_EQ(GetRowTexts(), (QStringList{"oak", "elm", "birch", "ash"}));
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"oak", "elm"}));
}

TEST_F(GridVMTest, TheListReportsOnceThatASelectedRecordWasRemoved) {
    const auto elm = notes.Add("elm");
    notes.Add("oak");
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ProcessChanges();
    table.selectAll();
    int changeCount = 0;
    const Connection onSelection = grid.SelectionChanged.connect([&] { ++changeCount; });
    notes.Remove(elm);
    ProcessChanges();
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"oak"}));
    EXPECT_EQ(changeCount, 1);
}

TEST_F(GridVMTest, ARecordThatASearchHidesIsNoLongerSelected) {
    notes.Add("birch");
    notes.Add("oak");
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
    grid.UpdateContent();
    ClickRow(1);
    ASSERT_EQ(GetSelectedTexts(grid), QStringList("oak"));
    search = "birch";
    grid.UpdateContent();
    EXPECT_EQ(GetSelectedTexts(grid), QStringList());
}

TEST_F(GridVMTest, MouseAndKeysSelectTheSameRowsAsInAPlainQtTable) {
    constexpr int RowCount = 12, ActionCount = 5000;
    // The text of each row is a single character: its number in base 12.
    for (int row = 0; row < RowCount; ++row)
        notes.Add(QString::number(row, RowCount));
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    table.resize(500, 1000);
    // Does each action in the list and in a plain Qt table, and checks that both select the same rows.
    SelectionComparison both(table, [&] { return GetSelectedTexts(grid); });

    both.ClickRow(0);
    both.ClickRow(4, Qt::ShiftModifier);
    both.ClickRow(9, Qt::ControlModifier);
    both.ClickRow(2, Qt::ControlModifier);
    both.ClickRow(7, Qt::ShiftModifier);
    both.ClickRow(3, Qt::ShiftModifier);

    // Continue with random clicks, drags and keys.
    std::mt19937 random(1);
    const auto randomBelow = [&](int limit) { return int(random() % unsigned(limit)); };
    // Two of these rows don't exist: there, the mouse hits the empty area below the last row.
    const auto randomRow = [&] { return randomBelow(RowCount + 2); };
    constexpr Qt::KeyboardModifiers ModifierSets[] = {
        {}, Qt::ShiftModifier, Qt::ControlModifier, Qt::ControlModifier | Qt::ShiftModifier};
    for (int i = 0; i < ActionCount && !HasFatalFailure(); ++i) {
        const auto modifiers = ModifierSets[randomBelow(4)];
        if (const int choice = randomBelow(20); choice < 12) {
            both.ClickRow(randomRow(), modifiers);
        } else if (choice < 14) {
            both.Drag({randomRow(), randomRow(), randomRow(), randomRow()}, modifiers);
        } else if (choice < 19) {
            both.PressKey(choice < 16 ? Qt::Key_Up : choice < 18 ? Qt::Key_Down : Qt::Key_Space, modifiers);
        } else {
            both.PressKey(Qt::Key_A, Qt::ControlModifier);
        }
    }
}

TEST_F(GridVMTest, InASingleSelectionListRemovingTheSelectedRowSelectsNoOther) {
    const auto ash = notes.Add("ash");
    notes.Add("elm");
    notes.Add("oak");
    NoteGrid grid(table, notes);
    grid.SetAllowMultiSelect(false);
    grid.UpdateContent();
    ClickRow(0);
    notes.Remove(ash);
    ProcessChanges();
    EXPECT_EQ(GetSelectedTexts(grid), QStringList());
    // "Elm" is the first row now. The arrow key starts there, and goes to the next row.
    QTest::keyClick(&table, Qt::Key_Down);
    EXPECT_EQ(GetSelectedTexts(grid), QStringList("oak"));
}

TEST_F(GridVMTest, AfterAReloadAClickWithShiftSelectsFromTheRowThatWasClickedBefore) {
    for (const char* text : {"a", "b", "c", "d", "e"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickRow(2);
    ClickRow(3, Qt::ShiftModifier);
    grid.UpdateContent();
    ClickRow(4, Qt::ShiftModifier);
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"c", "d", "e"}));
}

TEST_F(GridVMTest, AfterSortingAnArrowKeyStartsAtTheRecordThatWasClickedLast) {
    for (const char* text : {"a", "b", "c", "d", "e"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickRow(2);
    ClickRow(4, Qt::ShiftModifier);
    ClickHeader(TextColumn);
    ASSERT_EQ(GetRowTexts(), (QStringList{"e", "d", "c", "b", "a"}));
    QTest::keyClick(&table, Qt::Key_Down);
    EXPECT_EQ(GetSelectedTexts(grid), QStringList("d")) << "the key didn't start at \"e\"";
}

TEST_F(GridVMTest, ChangingTheColumnsKeepsTheSelectionAndTheOrder) {
    // The list has a column with texts, by which it is sorted, and one with numbers. When a column is inserted or
    // removed, the list creates all columns again, which could lose the selection and the order.
    notes.Add("oak", 1);
    notes.Add("ash", 2);
    notes.Add("elm", 3);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    constexpr int RowOfAsh = 0;
    ClickRow(RowOfAsh);

    const auto insertColumn = [](ColumnID id) {
        return QStringList{"Insert Column", ColumnDefs::Find(id)->NameWithShortInfo()};
    };

    // The user chooses these commands, one after the other, in the menu of the second column's header.
    const struct {
        const char* label;
        QStringList command;
        std::vector<ColumnID> columnsAfterwards;
    } changes[] = {
        {.label = "insert a third column between the two",
         .command = insertColumn(ThirdColumnID),
         .columnsAfterwards = {TextColumnID, ThirdColumnID, NumberColumnID}},
        {.label = "fit the columns to the list",
         .command = {"Fit Columns to Width"},
         .columnsAfterwards = {TextColumnID, ThirdColumnID, NumberColumnID}},
        {.label = "remove the third column",
         .command = {"Remove Column"},
         .columnsAfterwards = {TextColumnID, NumberColumnID}},
        // The list already has this column, so the command moves it.
        {.label = "move the texts to the right of the numbers",
         .command = insertColumn(TextColumnID),
         .columnsAfterwards = {NumberColumnID, TextColumnID}},
    };

    for (const auto& [label, command, columnsAfterwards] : changes) {
        SCOPED_TRACE(label);
        const QPoint secondHeader(table.Header().sectionViewportPosition(1) + 5, 5);
        ChooseFromMenu([&] { RightClick(*table.Header().viewport(), secondHeader); }, command);
        std::vector<ColumnID> columns;
        for (const ViewColumn& column : grid.ActiveView().Columns.Columns)
            columns.push_back(column.ColumnID);
        EXPECT_TRUE(columns == columnsAfterwards) << "the list has other columns";
        EXPECT_EQ(GetSelectedTexts(grid), QStringList("ash"));
        EXPECT_EQ(grid.SelectedIndex(), RowOfAsh) << "the order has changed";
    }
    constexpr int NewPlaceOfTexts = 1;
    EXPECT_EQ(table.Header().sortIndicatorSection(), NewPlaceOfTexts) << "the sort arrow hasn't moved with its column";
    // Read the stored order, as the next start of the program does.
    grid.InitSorting();
    EXPECT_EQ(grid.SelectedIndex(), RowOfAsh) << "the stored view has forgotten the order";
}

TEST_F(GridVMTest, ADamagedRecordHasAnEmptyCell) {
    notes.Add("ash", 1);
    notes.Add("oak", DamagedNumber);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    constexpr int RowOfOak = 1;
    EXPECT_EQ(table.model()->index(RowOfOak, NumberColumn).data().toString(), "");
}

TEST_F(GridVMTest, AListThatCannotBeSortedKeepsItsOrderAndCanBeSortedByAnotherColumn) {
    // The number of "oak" can't be read, so the list can't be sorted by its numbers.
    notes.Add("ash", 1);
    notes.Add("oak", DamagedNumber);
    NoteGrid grid(table, notes);
    grid.ReportFailedReloadsToBackendAs(AppEvent::BatchListNotRefreshed);
    grid.UpdateContent();
    ClickHeader(NumberColumn);
    EXPECT_EQ(Events(), std::vector{AppEvent::BatchListNotRefreshed}) << "the failure isn't reported to the backend";
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "oak"}));
    ClickHeader(TextColumn);
    notes.Add("elm");
    ProcessChanges();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "elm", "oak"}));
}

TEST_F(GridVMTest, AChangedRecordIsListedOnlyWhileTheSearchFindsIt) {
    const auto oak = notes.Add("oak");
    notes.Add("elm");
    search = "oak";
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
    grid.UpdateContent();
    Rename(oak, "ash");
    EXPECT_EQ(GetRowTexts(), QStringList());
    Rename(oak, "old oak");
    EXPECT_EQ(GetRowTexts(), QStringList{"old oak"});
}

TEST_F(GridVMTest, TheListDoesNotScrollBackToTheSelectionWhileAnotherSelectedRecordIsStillHidden) {
    // The program selects two records, but the search hides the second one. Whenever a record changes, the list checks
    // whether it can show the second one now. Only then it selects both and scrolls to them. Until then, the user can
    // scroll elsewhere.
    search = "oak";
    const auto first = notes.Add("oak 0"), hidden = notes.Add("elm");
    for (int i = 1; i < 60; ++i)
        notes.Add("oak " + QString::number(i));
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
    grid.UpdateContent();
    grid.SelectItems({first, hidden});
    table.scrollToBottom();
    const int scrollPosition = table.verticalScrollBar()->value();

    const auto other = notes.AsList().back();
    Rename(other, "oak 100");
    EXPECT_EQ(table.verticalScrollBar()->value(), scrollPosition) << "a change of another record has scrolled the list";

    // Now the search finds the second record.
    Rename(hidden, "oak 101");
    EXPECT_EQ(grid.SelectedItemCount(), 2);
}

TEST_F(GridScrollingTest, TheTopRowStaysInPlaceWhenOthersAreAddedAndRemovedAboveIt) {
    // A sync may add and remove records while the user is reading the list. The visible rows shouldn't jump.
    for (const int addedRows : {FewRows, EnoughRowsForAReload}) {
        ScrollTo(40);
        const int position = GetPosition(40);
        AddAndRemoveRowsAtTop(addedRows);
        EXPECT_EQ(GetPosition(40), position) << addedRows << " rows were added";
    }
}

TEST_F(GridScrollingTest, TheSelectedRowStaysInPlaceEvenIfTheTopRowMoves) {
    // When rows are added or removed above the visible ones, the list keeps one row in its place on the screen. If the
    // mouse isn't over a row, this is the selected row rather than the top row. A row between the two is removed, too,
    // so only one of them can stay where it is.
    constexpr int TopRow = 40, RowBetween = 41, SelectedRow = 42;
    for (const int addedRows : {FewRows, EnoughRowsForAReload}) {
        ScrollTo(TopRow);
        SelectNote(SelectedRow);
        const int position = GetPosition(SelectedRow);
        RemoveNote(RowBetween);
        AddAndRemoveRowsAtTop(addedRows);
        EXPECT_EQ(GetPosition(SelectedRow), position) << addedRows << " rows were added";
        // Restore the list for the next round.
        AddNote(RowBetween);
    }
}

TEST_F(GridScrollingTest, TheRowUnderTheMouseStaysInPlaceEvenIfTheSelectedOneIsRemoved) {
    // When other rows are added or removed, the list keeps one row in its place on the screen: the one under the mouse,
    // because the user may be about to click it.
    constexpr int TopRow = 40, SelectedRow = 42, RowUnderMouse = 44;
    for (const int addedRows : {FewRows, EnoughRowsForAReload}) {
        ScrollTo(TopRow);
        SelectNote(SelectedRow);
        MoveMouseTo(RowUnderMouse);
        const int position = GetPosition(RowUnderMouse);
        RemoveNote(SelectedRow);
        AddAndRemoveRowsAtTop(addedRows);
        EXPECT_EQ(GetPosition(RowUnderMouse), position) << addedRows << " rows were added";
        EXPECT_EQ(table.HoveredRow(), FindRow(RowUnderMouse)) << "another row is drawn as the one under the mouse";
        // Restore the list for the next round.
        AddNote(SelectedRow);
        MoveMouseAway();
    }
}

TEST_F(GridScrollingTest, AListThatIsScrolledToItsTopShowsNewRowsThereUnlessTheUserPointsAtARow) {
    const auto isAtTopAfterNewRows = [&] {
        AddAndRemoveRowsAtTop(FewRows);
        return table.verticalScrollBar()->value() == 0;
    };
    EXPECT_TRUE(isAtTopAfterNewRows());
    SendHoverEvent(QEvent::HoverEnter, GetRowCenter(2));
    EXPECT_TRUE(isAtTopAfterNewRows()) << "the mouse has not moved since the user dropped files on the list";
    // The list moves under the mouse, for example when the progress of the import appears.
    constexpr QPoint Offset(0, 50);
    table.move(table.pos() - Offset);
    SendHoverEvent(QEvent::HoverMove, GetRowCenter(2) + Offset);
    EXPECT_TRUE(isAtTopAfterNewRows()) << "only the list has moved, not the mouse";
    MoveMouseTo(20);
    EXPECT_FALSE(isAtTopAfterNewRows()) << "the row under the mouse has moved";
    EXPECT_FALSE(isAtTopAfterNewRows()) << "the row under the mouse has moved with the second change";
    MoveMouseAway();
    EXPECT_TRUE(isAtTopAfterNewRows()) << "the list doesn't return to its top";
    MoveMouseTo(20);
    EXPECT_FALSE(isAtTopAfterNewRows());
    MoveMouseAway();
    // The user changes a filter above the list.
    grid.UpdateContent();
    EXPECT_TRUE(isAtTopAfterNewRows()) << "the list doesn't return to its top after a change of the filter";
}

TEST_F(GridVMTest, ALongListRestoresItsSelectionUnlessTheProgramSelectsSomethingElseMeanwhile) {
    constexpr int RecordCount = 5000, SelectedRow = 4000;
    for (int i = 0; i < RecordCount; ++i)
        notes.Add(QString::number(i));
    const auto waitForRows = [](const NoteGrid& grid) { return RunUntil([&] { return grid.IsComplete(); }); };
    auto grid = std::make_unique<NoteGrid>(table, notes);
    grid->UpdateContent();
    ASSERT_TRUE(waitForRows(*grid));
    table.SelectRow(SelectedRow);
    const auto selected = grid->SelectedItem();
    const int scrollPosition = table.verticalScrollBar()->value();

    const auto reopenList = [&] {
        const auto state = grid->TakeState();
        grid.reset();
        grid = std::make_unique<NoteGrid>(table, notes);
        grid->RestoreWhenComplete(state);
        grid->UpdateContent();
        ASSERT_FALSE(grid->IsComplete());
    };
    reopenList();
    // The user leaves the list before it is complete.
    reopenList();
    ASSERT_TRUE(waitForRows(*grid));
    EXPECT_EQ(grid->SelectedItem(), selected);
    EXPECT_EQ(table.verticalScrollBar()->value(), scrollPosition);

    reopenList();
    const auto other = notes.AsList().front();
    grid->SelectItem(other);
    ASSERT_TRUE(waitForRows(*grid));
    EXPECT_EQ(GetSelectedTexts(*grid), QStringList{other->Data().Text});
}

TEST_F(GridVMTest, NoRowCountsAsSelectedUntilANewSearchHasFinished) {
    // While a search is running, the list still shows the rows from before. Commands must not apply to these rows, so
    // none of them counts as selected, even if the user selects all. When the search has finished, the found records
    // are still selected, and count again.
    constexpr int NoteCount = 100'000, NeedleCount = 5;
    for (int i = 0; i < NoteCount; ++i)
        notes.Add(QStringLiteral("%1 %2").arg(i % (NoteCount / NeedleCount) == 0 ? "needle" : "hay").arg(i));
    ProcessChanges();
    NoteGrid grid(table, notes, [&] { return FilterData(search); });
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));

    search = "needle";
    grid.UpdateContent();
    table.selectAll();
    ASSERT_FALSE(grid.IsComplete()) << "the search has finished already, so this checks nothing";
    EXPECT_EQ(grid.SelectedItemCount(), 0);
    EXPECT_EQ(grid.SelectedIndex(), -1);
    EXPECT_TRUE(grid.CachedSelection()->empty());
    EXPECT_TRUE(WaitFor(grid.ReadSelectionAsync({}))->empty());
    EXPECT_EQ(grid.SelectedItem(), nullptr);

    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    EXPECT_EQ(grid.SelectedItemCount(), NeedleCount) << "the records that the search has found aren't selected";
}

TEST_F(GridVMTest, SelectedRowsStillCountWhileALongListIsBeingSorted) {
    // Unlike a search, sorting shows the same records. So commands can still apply to the selected ones.
    constexpr int NoteCount = 100'000;
    for (int i = 0; i < NoteCount; ++i)
        notes.Add("hay " + QString::number(i));
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    table.selectAll();
    ClickHeader(TextColumn);
    ASSERT_FALSE(grid.IsComplete()) << "the list is sorted already, so this checks nothing";
    EXPECT_EQ(grid.SelectedItemCount(), NoteCount);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    EXPECT_EQ(grid.SelectedItemCount(), NoteCount) << "the sorted list has lost the selection";
}

TEST_F(GridVMTest, ShiftExtendsTheSelectionFromTheRowThatWasDoubleClicked) {
    for (const char* text : {"a", "b", "c", "d"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickRow(0);
    // A double click with Shift: the first click selects all rows from "a" to "c", the second one only "c".
    ClickRow(2, Qt::ShiftModifier);
    QTest::mouseDClick(table.viewport(), Qt::LeftButton, Qt::ShiftModifier, GetRowCenter(2));
    ASSERT_EQ(GetSelectedTexts(grid), QStringList("c"));
    ClickRow(3, Qt::ShiftModifier);
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"c", "d"})) << "the selection doesn't begin at \"c\"";
}

TEST_F(GridVMTest, ADoubleClickOpensTheClickedRecord) {
    for (const char* text : {"ash", "elm", "oak"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    DoubleClick(*table.viewport(), GetRowCenter(1));
    EXPECT_EQ(grid.openedNotes, QStringList("elm"));
}

TEST_F(GridVMTest, TheProgramCanSelectTheNextAndThePreviousRecord) {
    for (const char* text : {"ash", "elm", "oak"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickRow(1);
    EXPECT_EQ(grid.SelectNextItem()->Data().Text, "oak");
    EXPECT_EQ(grid.SelectNextItem(), nullptr) << "there is a record after the last one";
    EXPECT_EQ(grid.SelectPreviousItem()->Data().Text, "elm");
}

TEST_F(GridVMTest, ADoubleClickOnTheEmptyAreaBelowTheRowsOpensNothing) {
    for (const char* text : {"ash", "elm", "oak"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    const QPoint emptyArea(20, table.viewport()->height() - 5);
    DoubleClick(*table.viewport(), emptyArea);
    EXPECT_EQ(grid.openedNotes, QStringList());

    // With Ctrl, a click on the empty area keeps the selection.
    ClickRow(1);
    QTest::mouseClick(table.viewport(), Qt::LeftButton, Qt::ControlModifier, emptyArea);
    QTest::mouseDClick(table.viewport(), Qt::LeftButton, Qt::ControlModifier, emptyArea);
    EXPECT_EQ(grid.SelectedItemCount(), 1);
    EXPECT_EQ(grid.openedNotes, QStringList()) << "the selected record was opened";
}

TEST_F(GridVMTest, ADoubleClickOpensTheRecordOfItsFirstClickIfTheRowsMoveBeforeTheSecond) {
    for (const char* text : {"ash", "elm", "oak"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickRow(1);
    // The new row is above the others, so "ash" is now under the mouse.
    notes.Add("alder");
    ProcessChanges();
    SendSecondClickOfDoubleClick(1);
    EXPECT_EQ(grid.openedNotes, QStringList("elm"));
}

TEST_F(GridVMTest, ADoubleClickOpensNothingIfItsRecordIsRemovedBeforeTheSecondClick) {
    const auto ash = notes.Add("ash");
    notes.Add("elm");
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ClickRow(0);
    notes.Remove(ash);
    ProcessChanges();
    SendSecondClickOfDoubleClick(0);
    EXPECT_EQ(grid.openedNotes, QStringList()) << "the record that took the place of the clicked one was opened";
}

TEST_F(GridVMTest, ALongListIsLoadedWithoutBlockingTheMainThread) {
    constexpr int NoteCount = 100'000;
    // Add the notes "note 00000" to "note 99999" in a mixed order.
    for (int i = 0; i < NoteCount; ++i)
        notes.Add(QStringLiteral("note %1").arg(i * 7919 % NoteCount, 5, 10, QChar('0')));
    ProcessChanges();
    NoteGrid grid(table, notes);
    QElapsedTimer blockedTime;
    blockedTime.start();
    grid.UpdateContent();
    EXPECT_LT(blockedTime.elapsed(), 200) << "UpdateContent has blocked the main thread";
    EXPECT_FALSE(grid.IsComplete());

    // Add another note while the list is being loaded.
    const auto lateNote = notes.Add("a late one");
    grid.SelectItem(lateNote);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    ProcessChanges();
    EXPECT_EQ(grid.ItemCount(), NoteCount + 1);
    EXPECT_EQ(table.model()->index(0, TextColumn).data().toString(), "a late one");
    EXPECT_EQ(table.model()->index(NoteCount, TextColumn).data().toString(), "note 99999");
}

TEST_F(GridVMTest, ALargeSelectionIsReadInTimeSlicesWhileAnotherRowIsRemoved) {
    // Reading 70,000 selected records at once would block the main thread for too long. So the list reads them in time
    // slices. Between two slices, a row may disappear, and all rows below it move up. Even then, the list must read
    // each selected record exactly once.
    constexpr int NoteCount = 70'000, LastRow = NoteCount - 1;
    for (int i = 0; i < NoteCount; ++i)
        notes.Add(QStringLiteral("note %1").arg(i, 5, 10, QChar('0')));
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));

    // Select nearly all rows, in three steps. Row 0, rows 3 and 4 and the last row aren't selected.
    for (const auto& [first, last] : {std::pair(30'000, LastRow - 1), {5, 40'000}, {1, 2}})
        table.selectionModel()->select({table.model()->index(first, 0), table.model()->index(last, 0)},
                                       QItemSelectionModel::Select | QItemSelectionModel::Rows);
    const auto allNotes = notes.AsList();
    std::vector<NotePtr> expected;
    for (int row = 0; row < NoteCount; ++row)
        if (row != 0 && row != 3 && row != 4 && row != LastRow)
            expected.push_back(allNotes[size_t(row)]);
    EXPECT_EQ(grid.SelectedItemCount(), int(expected.size()));
    EXPECT_EQ(grid.SelectedIndex(), 1);

    // The note in row 0 is removed. The list hears of it now, and removes the row after the first time slice.
    notes.CollectionChanged({CollectionChange<Note>::Removed, allNotes.front()});
    auto reading = grid.ReadSelectionAsync({});
    EXPECT_FALSE(reading.isReady()) << "the selection is read in one time slice";
    const auto selection = WaitFor(std::move(reading));
    ASSERT_EQ(grid.SelectedIndex(), 0) << "the row wasn't removed meanwhile, so this checks nothing";
    EXPECT_TRUE(*selection == expected) << "a selected record is missing or was read twice";
}

TEST_F(GridVMTest, ALargeSelectionIsReadOnlyOnce) {
    constexpr int NoteCount = 70'000;
    for (int i = 0; i < NoteCount; ++i)
        notes.Add(QStringLiteral("note %1").arg(i, 5, 10, QChar('0')));
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    table.selectAll();
    const auto selection = WaitFor(grid.ReadSelectionAsync({}));
    // Later callers get the same list, and not only an equal one.
    EXPECT_EQ(grid.CachedSelection(), selection);
    EXPECT_TRUE(grid.SelectedItems() == notes.AsList());
}

TEST_F(GridVMTest, SelectingAndSortingWithEverySecondRowSelectedIsQuick) {
    // With so many separate ranges of selected rows, the following steps once took minutes. The last line limits their
    // time. The other checks make sure that each step has really done its work.
    constexpr int RowCount = 40'000;
    for (int i = 0; i < RowCount; ++i)
        notes.Add(QStringLiteral("note %1").arg(i, 5, 10, QChar('0')), i % 2);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    std::vector<int> everySecondRow;
    for (int row = 1; row < RowCount; row += 2)
        everySecondRow.push_back(row);
    QElapsedTimer duration;
    duration.start();

    // Replace the selection by a larger one and back, and add and remove single rows.
    int changeCount = 0;
    const Connection onSelection = grid.SelectionChanged.connect([&] { ++changeCount; });
    table.SelectRows(everySecondRow);
    table.grab();
    table.selectAll();
    EXPECT_EQ(grid.SelectedItemCount(), RowCount);
    table.SelectRows(everySecondRow);
    ClickRow(2, Qt::ControlModifier);
    EXPECT_EQ(grid.SelectedItemCount(), RowCount / 2 + 1);
    ClickRow(1, Qt::ControlModifier);
    EXPECT_EQ(grid.SelectedItemCount(), RowCount / 2);
    EXPECT_EQ(changeCount, 5) << "not each of these five changes was reported once";

    // Replace the selection by a few rows.
    ClickRow(1);
    table.SelectRows(everySecondRow);
    ClickRow(5, Qt::ShiftModifier);
    EXPECT_EQ(table.SelectedRows(), (std::vector{1, 2, 3, 4, 5}));

    // The selected notes have the number 1, and the others 0. So all of them follow each other after sorting.
    table.SelectRows(everySecondRow);
    ClickHeader(NumberColumn);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    const NSVLTableView::RowRange secondHalf{RowCount / 2, RowCount};
    EXPECT_EQ(table.SelectedRanges(), std::vector{secondHalf});

    EXPECT_LT(duration.elapsed(), 30'000) << "selecting or sorting is slow again";
}

TEST_F(GridVMTest, ALongListAppliesSlowChangesInTimeSlicesAndLosesNone) {
    // To find the place of a new record, a long list searches all its rows. Many such changes at once would block the
    // main thread. So the list applies only as many as fit into a time slice, and raises Changed after each slice.
    for (int i = 0; i < 3000; ++i)
        notes.Add("note " + QString::number(i));
    ProcessChanges();
    // For each new record, the list asks for the filter. This one takes a whole time slice, so that the list can add
    // only one record in each slice.
    NoteGrid grid(table, notes, [] {
        for (const TimeSlice timeSlice; !timeSlice.IsOver();) {
        }
        return FilterData();
    });
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));

    int timeSlices = 0;
    const Connection onChanged = grid.Changed.connect([&] { ++timeSlices; });
    // Add three notes and remove one of them again. The list applies these changes later, one after the other. So it
    // adds all three, and then removes the one.
    notes.Add("b");
    notes.Remove(notes.Add("removed again"));
    notes.Add("a");
    // The notes report their changes after a pause.
    clock.Advance(200);
    ASSERT_TRUE(RunUntil([&] { return GetRowTexts().first() == "a"; }));
    EXPECT_GE(timeSlices, 3) << "the list has added several notes in one time slice";
    EXPECT_EQ(GetRowTexts().first(3), (QStringList{"a", "b", "note 0"})) << "a change was lost";
}

TEST_F(GridVMTest, ARecordThatIsSelectedDuringAReloadIsVisibleAfterwards) {
    for (int i = 0; i < 2500; ++i)
        notes.Add(QStringLiteral("hay %1").arg(i));
    const auto wanted = notes.Add("needle 2500");
    for (int i = 2501; i < 5000; ++i)
        notes.Add(QStringLiteral("needle %1").arg(i));
    ProcessChanges();
    NoteGrid grid(table, notes, [&] { return FilterData(search); });
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));

    // This search reloads the list, which then shows the wanted record in another row.
    search = "needle";
    grid.UpdateContent();
    grid.SelectItem(wanted);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    EXPECT_EQ(grid.SelectedItem(), wanted);
    EXPECT_TRUE(table.viewport()->rect().intersects(table.visualRect(table.currentIndex())))
        << "the selected row is out of view";
}

TEST_F(GridVMTest, AColumnGrowsForALongerNumberInANewRow) {
    for (int number = 0; number < 50; ++number)
        notes.Add("oak", number);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    const auto getColumnWidth = [&] { return table.Header().sectionSize(NumberColumn); };
    const int widthOfShortNumbers = getColumnWidth();
    notes.Add("ash", 123'456'789);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return GetRowTexts()[0] == "ash"; }));
    const int widthOfLongNumber = getColumnWidth();
    EXPECT_GT(widthOfLongNumber, widthOfShortNumbers) << "the column doesn't grow when the list is reloaded";

    notes.Add("alder", 1'234'567'890);
    ProcessChanges();
    ASSERT_EQ(GetRowTexts()[0], "alder");
    EXPECT_GT(getColumnWidth(), widthOfLongNumber) << "the column doesn't grow when a single row is added";
}

TEST_F(GridVMTest, TheMenuKeyOpensAVisibleMenuEvenIfTheSelectedRowsAreOutOfView) {
    for (int number = 0; number < 200; ++number)
        notes.Add("oak", number);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    // So many rows may be loaded in several time slices.
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    std::vector<QPoint> menuPositions;
    const Connection onMenu = table.MenuRequested.connect([&](QPoint position) { menuPositions.push_back(position); });
    const auto isInView = [&](QPoint position) {
        return table.viewport()->rect().contains(table.viewport()->mapFromGlobal(position));
    };

    // Select all rows without a click, so that none of them is the current row.
    table.selectAll();
    ASSERT_FALSE(table.currentIndex().isValid());
    PressMenuKey();
    ASSERT_EQ(menuPositions.size(), 1u);
    EXPECT_TRUE(isInView(menuPositions[0]));

    // Select the first row, and scroll to the last one.
    ClickRow(0);
    table.verticalScrollBar()->setValue(table.verticalScrollBar()->maximum());
    PressMenuKey();
    ASSERT_EQ(menuPositions.size(), 2u);
    EXPECT_TRUE(isInView(menuPositions[1]));

    QTest::keyClick(&table, Qt::Key_F10, Qt::ShiftModifier);
    EXPECT_EQ(menuPositions.size(), 3u) << "Shift+F10 doesn't work like the menu key";
}

TEST_F(GridVMTest, TheMenuKeyKeepsTheSelection) {
    for (const char* text : {"ash", "elm", "oak"})
        notes.Add(text);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    table.selectAll();
    PressMenuKey();
    EXPECT_EQ(table.SelectedRows(), (std::vector{0, 1, 2}));

    // This click removes a row from the selection. The row is still the current one, to which keys apply.
    ClickRow(1, Qt::ControlModifier);
    PressMenuKey();
    EXPECT_EQ(table.SelectedRows(), (std::vector{0, 2}));
}

TEST_F(GridVMTest, AColumnIsWideEnoughForItsLongestNumberEvenInANarrowList) {
    AddThirdColumn();
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    const auto& header = table.Header();
    const int defaultWidth = ViewColumn(NumberColumnID).Width;
    EXPECT_GT(header.sectionSize(NumberColumn), defaultWidth);
    EXPECT_EQ(header.length(), table.viewport()->width()) << "the widest text column doesn't fill the list";
    table.resize(NarrowWidth, 400);
    EXPECT_GT(header.sectionSize(NumberColumn), defaultWidth) << "the number is cut off";
}

TEST_F(GridVMTest, AColumnKeepsTheWidthThatTheUserHasChosen) {
    // The list makes columns as wide as their texts, and fills itself by widening them further. Both must not change a
    // width that the user has chosen.
    AddThirdColumn();
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    auto& header = table.Header();
    constexpr int ChosenWidth = 33;
    header.resizeSection(NumberColumn, ChosenWidth);
    EXPECT_EQ(header.sectionSize(NumberColumn), ChosenWidth) << "the user can't make the column narrower than its text";
    table.resize(900, 400);
    EXPECT_EQ(header.sectionSize(NumberColumn), ChosenWidth) << "the column has grown with the list";
    EXPECT_EQ(header.length(), table.viewport()->width()) << "the other columns don't fill the list";
    EXPECT_EQ(grid.ActiveView().Columns.Columns[NumberColumn].Width, ChosenWidth) << "the width isn't stored";
}

TEST_F(GridVMTest, AColumnThatHasGrownWithTheListShrinksAgainToItsDefaultWidth) {
    AddThirdColumn();
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    auto& header = table.Header();
    const int defaultWidth = ViewColumn(TextColumnID).Width;
    // The user changes another column. This stores the widths of all columns.
    header.resizeSection(NumberColumn, 33);
    table.resize(900, 400);
    EXPECT_EQ(grid.ActiveView().Columns.Columns[TextColumn].Width, defaultWidth)
        << "a width that the user hasn't chosen was stored";
    table.resize(NarrowWidth, 400);
    EXPECT_EQ(header.sectionSize(TextColumn), defaultWidth);
}

TEST_F(GridVMTest, ADraggedColumnKeepsItsWidthUntilTheUserFitsAllColumnsToTheList) {
    // Normally, the column of texts gets all width that the list doesn't need. But if the user drags the border of a
    // column, the column keeps this width, until the user chooses "Fit Columns to Width".
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    auto& header = table.Header();
    const int numberWidth = header.sectionSize(NumberColumn), textWidth = header.sectionSize(TextColumn);
    ASSERT_EQ(header.length(), table.viewport()->width());
    // Drags the right border of a column, and reloads the list.
    const auto drag = [&](int column, int distance) {
        const QPoint border(header.sectionViewportPosition(column) + header.sectionSize(column) - 1, 10);
        QTest::mousePress(header.viewport(), Qt::LeftButton, {}, border);
        for (int step = 1; step <= 5; ++step)
            QTest::mouseMove(header.viewport(), border + QPoint(distance * step / 5, 0));
        QTest::mouseRelease(header.viewport(), Qt::LeftButton, {}, border + QPoint(distance, 0));
        notes.Add("ash");
        grid.UpdateContent();
    };
    drag(TextColumn, -100);
    EXPECT_EQ(header.sectionSize(TextColumn), textWidth - 100) << "the column took the unused width back";
    drag(TextColumn, 300);
    drag(NumberColumn, 40);
    EXPECT_EQ(header.sectionSize(TextColumn), textWidth + 200);
    EXPECT_EQ(header.sectionSize(NumberColumn), numberWidth + 40);

    ChooseFitColumns();
    EXPECT_EQ(header.length(), table.viewport()->width());
    EXPECT_EQ(header.sectionSize(NumberColumn), numberWidth);
}

TEST_F(GridVMTest, FittingColumnsToANarrowListCutsOffTextsInsteadOfNumbers) {
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    const auto& header = table.Header();
    const int numberWidth = header.sectionSize(NumberColumn);
    table.resize(numberWidth + 100, 400);
    ChooseFitColumns();
    EXPECT_EQ(header.length(), table.viewport()->width());
    EXPECT_EQ(header.sectionSize(NumberColumn), numberWidth) << "the number was cut off instead of the text";
    const int fittedWidth = header.sectionSize(TextColumn);
    // Create the columns again, with their stored widths.
    grid.AddTableViewColumns();
    EXPECT_EQ(header.sectionSize(TextColumn), fittedWidth) << "the width wasn't stored";
}

TEST_F(GridVMTest, FittingColumnsThatAreTooWideForTheListNeverMakesThemWider) {
    // "Fit Columns to Width" cuts off no numbers, and makes the column of texts no narrower than 76 pixels.
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    auto& header = table.Header();
    const int numberWidth = header.sectionSize(NumberColumn);
    table.resize(numberWidth + 100, 400);
    ChooseFitColumns();
    ASSERT_EQ(header.length(), table.viewport()->width()) << "the columns don't fit into a list that is wide enough";

    // Now the list has only about 40 pixels for the texts. The columns get as narrow as possible, but don't fit.
    table.resize(numberWidth + 40, 400);
    const int lengthBefore = header.length();
    ChooseFitColumns();
    EXPECT_LT(header.length(), lengthBefore) << "the columns didn't get narrower";

    // The user cuts off the numbers, so that the columns nearly fit. The command must not undo this: if it showed the
    // numbers in full again, the columns would be wider than before.
    header.resizeSection(NumberColumn, numberWidth - 20);
    const int lengthAfterNarrowing = header.length();
    ChooseFitColumns();
    EXPECT_EQ(header.length(), lengthAfterNarrowing) << "fitting the columns made them wider";
}

TEST_F(GridVMTest, FittingColumnsShowsTheTextsInViewInFull) {
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes);
    grid.UpdateContent();
    auto& header = table.Header();
    const int numberWidth = header.sectionSize(NumberColumn);
    for (int i = 0; i < 60; ++i)
        notes.Add("elm");
    const QString lastText = "zelkovas at the end";
    notes.Add(lastText);
    grid.UpdateContent();
    // The user has made the column too narrow for the last text, and scrolls there.
    header.resizeSection(TextColumn, 80);
    table.resize(numberWidth + 200, 400);
    table.scrollToBottom();
    ChooseFitColumns();
    EXPECT_GT(header.sectionSize(TextColumn), table.fontMetrics().horizontalAdvance(lastText))
        << "the text of a visible row is cut off";
}

} // namespace

} // namespace Velmora
