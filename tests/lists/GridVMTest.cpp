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

/// A negative count stands for a damaged record, whose cell can't be read.
CellValue GetCellValue(ColumnID column, const Note& note) {
    if (note.Data().Count < 0 && column == ColumnID::BatchAssetCount)
        throw Exception("A bad record");
    return column == ColumnID::BatchName ? CellValue(note.Data().Text) : CellValue(note.Data().Count);
}

class NoteGrid final : public GridVM<Note> {
public:
    NoteGrid(NSVLTableView& table, Notes& notes, FilterCallback filter)
        : GridVM(table, ViewSectionID::Batches, std::move(filter)) {
        SetRecordSource(notes);
    }

    std::vector<NotePtr> doubleClicked;

protected:
    bool PassesFilter(const Note& note, const Velmora::FilterData& filter) const override {
        return filter.FindsAllWords([&](const QString& word) { return filter.StringContains(note.Data().Text, word); });
    }

    FastSort<Note> Sorter(int direction, const QString& property) const override {
        if (property == "Name")
            return {direction, [](const Note& note) { return SortKey(note.Data().Text); }};
        return {direction, [](const Note& note) {
                    return SortKey(std::get<qint32>(GetCellValue(ColumnID::BatchAssetCount, note)));
                }};
    }

    ColumnMenu HeaderContextMenuItems() const override { return {ColumnID::BatchName, ColumnID::BatchNote}; }

    void DoubleAction(const NotePtr& note) override { doubleClicked.push_back(note); }
};

class GridVMTest : public TestWorld {
protected:
    /// The columns of the list.
    static constexpr int TextColumn = 0, NumberColumn = 1;

    GridVMTest() {
        Dbs::Options().ChangeView(ViewSectionID::Batches, [](ViewSection& section) {
            auto& columns = section.Settings.Active().Columns;
            columns.Columns = {ViewColumn(ColumnID::BatchName, 1), ViewColumn(ColumnID::BatchAssetCount)};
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

    void ClickRow(int row, Qt::KeyboardModifiers modifiers = {}) {
        QTest::mouseClick(table.viewport(), Qt::LeftButton, modifiers,
                          table.visualRect(table.model()->index(row, 0)).center());
    }

    ManualClock clock;
    Notes notes;
    QString search;
    NSVLTableView table;
};

TEST_F(GridVMTest, AListShowsTheRecordsThatPassTheFilterInTheStoredOrder) {
    notes.Add("oak", 3);
    notes.Add("ash", 1);
    notes.Add("beech", 2);
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
    int changeCount = 0;
    const Connection onChanged = grid.Changed.connect([&] { ++changeCount; });
    grid.UpdateContent();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "beech", "oak"}))
        << "a short list isn't complete when UpdateContent returns";
    EXPECT_EQ(changeCount, 1);

    search = "a";
    grid.UpdateContent();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "oak"}));
}

TEST_F(GridVMTest, AClickOnAHeaderSortsTheListAndIsStored) {
    notes.Add("oak", 1);
    notes.Add("ash", 3);
    notes.Add("elm", 2);
    {
        NoteGrid grid(table, notes, nullptr);
        grid.UpdateContent();
        ClickHeader(NumberColumn);
        EXPECT_EQ(GetRowTexts(), (QStringList{"oak", "elm", "ash"}));
        EXPECT_EQ(table.Header().sortIndicatorSection(), NumberColumn);
        EXPECT_EQ(table.Header().sortIndicatorOrder(), Qt::AscendingOrder);
        EXPECT_TRUE(table.Header().isSortIndicatorShown());
        ClickHeader(NumberColumn);
        EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "elm", "oak"}));
    }
    NoteGrid newGrid(table, notes, nullptr);
    newGrid.UpdateContent();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "elm", "oak"}));
    EXPECT_TRUE(Dbs::Options().DiskDirty());
}

TEST_F(GridVMTest, TheSameRecordsStaySelectedWhenOtherRowsChange) {
    notes.Add("birch");
    const auto elm = notes.Add("elm");
    notes.Add("oak");
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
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

    int changeCount = 0;
    const Connection onSelection = grid.SelectionChanged.connect([&] { ++changeCount; });
    notes.Remove(elm);
    ProcessChanges();
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"oak"}));
    EXPECT_EQ(changeCount, 1);

    search = "birch";
    grid.UpdateContent();
    EXPECT_EQ(GetSelectedTexts(grid), QStringList()) << "hidden records are still selected";
}

TEST_F(GridVMTest, MouseAndKeysSelectTheSameRowsAsInAPlainQtTable) {
    constexpr int RowCount = 12, ActionCount = 5000;
    // The text of each row is a single character: its number in base 12.
    for (int row = 0; row < RowCount; ++row)
        notes.Add(QString::number(row, RowCount));
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    table.resize(500, 1000);
    // A plain Qt table shows the same rows in the same places. Each action is done in both tables, and must select the
    // same rows.
    QTableView qtTable;
    qtTable.setModel(table.model());
    qtTable.setSelectionBehavior(QTableView::SelectRows);
    qtTable.setEditTriggers(QTableView::NoEditTriggers);
    qtTable.horizontalHeader()->setFixedHeight(table.Header().height());
    qtTable.verticalHeader()->setMinimumSectionSize(table.RowHeight());
    qtTable.verticalHeader()->setDefaultSectionSize(table.RowHeight());
    qtTable.resize(table.size());
    qtTable.show();
    QTableView* const tables[] = {&table, &qtTable};

    // From Qt 6.8 on, the plain table also asks the keyboard which modifier keys are held. Only an event for a window
    // sets them.
    QWidget keyboard;
    keyboard.show();
    const auto setHeldModifiers = [&](Qt::KeyboardModifiers modifiers) {
        QTest::keyPress(keyboard.windowHandle(), Qt::Key_F35, modifiers);
    };

    QStringList actions;
    const auto check = [&] {
        QStringList selectedRows[2];
        for (int row = 0; row < RowCount; ++row)
            for (int i = 0; i < 2; ++i)
                if (tables[i]->selectionModel()->isRowSelected(row))
                    selectedRows[i] << QString::number(row, RowCount);
        ASSERT_EQ(GetSelectedTexts(grid), selectedRows[0]) << qPrintable(actions.join(", "));
        ASSERT_EQ(selectedRows[0], selectedRows[1]) << qPrintable(actions.join(", "));
    };
    const auto sendMouseEvent = [&](QEvent::Type type, int row, Qt::KeyboardModifiers modifiers) {
        actions << QStringLiteral("%1 %2").arg(QVariant::fromValue(type).toString()).arg(row)
                       + QKeySequence(int(modifiers)).toString();
        setHeldModifiers(modifiers);
        for (auto* eachTable : tables) {
            const QPoint position(20, eachTable->rowHeight(0) * row + 5);
            const auto button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
            const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
            QMouseEvent event(type, position, eachTable->viewport()->mapToGlobal(position), button, buttons, modifiers);
            QApplication::sendEvent(eachTable->viewport(), &event);
        }
    };
    const auto clickRow = [&](int row, Qt::KeyboardModifiers modifiers = {}) {
        sendMouseEvent(QEvent::MouseButtonPress, row, modifiers);
        sendMouseEvent(QEvent::MouseButtonRelease, row, modifiers);
        check();
    };
    const auto pressKey = [&](Qt::Key key, Qt::KeyboardModifiers modifiers) {
        actions << QKeySequence(modifiers | key).toString();
        setHeldModifiers(modifiers);
        for (auto* eachTable : tables)
            QTest::keyClick(eachTable, key, modifiers);
        check();
    };

    clickRow(0);
    clickRow(4, Qt::ShiftModifier);
    clickRow(9, Qt::ControlModifier);
    clickRow(2, Qt::ControlModifier);
    clickRow(7, Qt::ShiftModifier);
    clickRow(3, Qt::ShiftModifier);

    std::mt19937 random(1);
    const auto randomBelow = [&](int limit) { return int(random() % unsigned(limit)); };
    // Two of these rows don't exist: there, the mouse hits the empty area below the last row.
    const auto randomRow = [&] { return randomBelow(RowCount + 2); };
    constexpr Qt::KeyboardModifiers ModifierSets[] = {
        {}, Qt::ShiftModifier, Qt::ControlModifier, Qt::ControlModifier | Qt::ShiftModifier};
    for (int i = 0; i < ActionCount && !HasFatalFailure(); ++i) {
        auto modifiers = ModifierSets[randomBelow(4)];
        if (const int choice = randomBelow(20); choice < 12) {
            clickRow(randomRow(), modifiers);
        } else if (choice < 14) {
            // In Qt 6.8, the plain table forgets where a drag with Ctrl began, so don't drag with Ctrl.
            if (QT_VERSION >= QT_VERSION_CHECK(6, 8, 0))
                modifiers &= ~Qt::ControlModifier;
            sendMouseEvent(QEvent::MouseButtonPress, randomRow(), modifiers);
            sendMouseEvent(QEvent::MouseMove, randomRow(), modifiers);
            check();
            sendMouseEvent(QEvent::MouseMove, randomRow(), modifiers);
            sendMouseEvent(QEvent::MouseButtonRelease, randomRow(), modifiers);
            check();
        } else if (choice < 19) {
            pressKey(choice < 16 ? Qt::Key_Up : choice < 18 ? Qt::Key_Down : Qt::Key_Space, modifiers);
        } else {
            pressKey(Qt::Key_A, Qt::ControlModifier);
        }
    }
}

TEST_F(GridVMTest, InASingleSelectionListRemovingTheSelectedRowSelectsNoOther) {
    const auto ash = notes.Add("ash");
    notes.Add("elm");
    notes.Add("oak");
    NoteGrid grid(table, notes, nullptr);
    grid.SetAllowMultiSelect(false);
    grid.UpdateContent();
    ClickRow(0);
    notes.Remove(ash);
    ProcessChanges();
    EXPECT_EQ(GetSelectedTexts(grid), QStringList());
    QTest::keyClick(&table, Qt::Key_Down);
    EXPECT_EQ(GetSelectedTexts(grid), QStringList("oak"))
        << "the arrow key didn't start at the row that took the place of the removed one";
}

TEST_F(GridVMTest, ArrowKeysAndShiftContinueFromTheSameRowAfterAReload) {
    for (const char* text : {"a", "b", "c", "d", "e"})
        notes.Add(text);
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    ClickRow(2);
    ClickRow(3, Qt::ShiftModifier);
    grid.UpdateContent();
    ClickRow(4, Qt::ShiftModifier);
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"c", "d", "e"}));
    ClickHeader(TextColumn);
    QTest::keyClick(&table, Qt::Key_Down);
    EXPECT_EQ(GetSelectedTexts(grid), QStringList("d"));
}

TEST_F(GridVMTest, ChangingTheColumnsKeepsTheSelectionAndTheOrder) {
    notes.Add("oak", 1);
    notes.Add("ash", 2);
    notes.Add("elm", 3);
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    ClickRow(0);
    const auto getMenuText = [](ColumnID id) { return ColumnDefs::Find(id)->NameWithShortInfo(); };
    const QStringList commands[] = {{"Insert Column", getMenuText(ColumnID::BatchNote)},
                                    {"Fit Columns to Width"},
                                    {"Remove Column"},
                                    {"Insert Column", getMenuText(ColumnID::BatchName)}};
    for (const QStringList& command : commands) {
        SCOPED_TRACE(command.join(' ').toStdString());
        const QPoint secondHeader(table.Header().sectionViewportPosition(1) + 5, 5);
        ChooseFromMenu([&] { RightClick(*table.Header().viewport(), secondHeader); }, command);
        EXPECT_EQ(GetSelectedTexts(grid), QStringList("ash"));
        EXPECT_EQ(grid.SelectedIndex(), 0);
    }
    EXPECT_EQ(table.Header().sortIndicatorSection(), 1) << "the sort arrow hasn't moved with its column";
    grid.InitSorting();
    EXPECT_EQ(grid.SelectedIndex(), 0) << "the stored view has forgotten the order";
}

TEST_F(GridVMTest, ADamagedRecordLeavesOneCellEmptyAndMakesOnlyItsSortFail) {
    notes.Add("oak", -1);
    notes.Add("ash", 1);
    NoteGrid grid(table, notes, nullptr);
    grid.SetReloadFailureEvent(AppEvent::BatchListNotRefreshed);
    grid.UpdateContent();
    EXPECT_EQ(table.model()->index(1, NumberColumn).data().toString(), "");
    ClickHeader(NumberColumn);
    EXPECT_EQ(Events(), std::vector{AppEvent::BatchListNotRefreshed});
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "oak"}));
    ClickHeader(TextColumn);
    notes.Add("elm");
    ProcessChanges();
    EXPECT_EQ(GetRowTexts(), (QStringList{"ash", "elm", "oak"}));
}

TEST_F(GridVMTest, AChangedRecordIsListedOnlyWhileItPassesTheFilter) {
    const auto oak = notes.Add("oak");
    notes.Add("elm");
    search = "oak";
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
    grid.UpdateContent();
    const auto rename = [&](const QString& text) {
        oak->Change([&](NoteFields& f) { f.Text = text; });
        notes.NotifyItemChanged(oak, true);
        ProcessChanges();
    };
    rename("ash");
    EXPECT_EQ(GetRowTexts(), QStringList());
    rename("old oak");
    EXPECT_EQ(GetRowTexts(), QStringList{"old oak"});
}

TEST_F(GridVMTest, ARecordToSelectLaterDoesNotScrollTheListBeforeItIsListed) {
    search = "oak";
    const auto first = notes.Add("oak 0"), hidden = notes.Add("elm");
    for (int i = 1; i < 60; ++i)
        notes.Add("oak " + QString::number(i));
    NoteGrid grid(table, notes, [this] { return FilterData(search); });
    grid.UpdateContent();
    const auto rename = [&](const NotePtr& note, const QString& text) {
        note->Change([&](NoteFields& f) { f.Text = text; });
        notes.NotifyItemChanged(note, true);
        ProcessChanges();
    };
    grid.SelectItems({first, hidden});
    table.scrollToBottom();
    const int scrollPosition = table.verticalScrollBar()->value();
    rename(notes.AsList().back(), "oak 100");
    EXPECT_EQ(table.verticalScrollBar()->value(), scrollPosition);
    rename(hidden, "oak 101");
    EXPECT_EQ(grid.SelectedItemCount(), 2);
}

TEST_F(GridVMTest, TheRowThatTheUserLooksAtStaysInPlaceWhenOthersAreAddedOrRemoved) {
    for (int i = 0; i < 100; ++i)
        notes.Add(QStringLiteral("n %1").arg(i, 3, 10, QChar('0')));
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    const auto remove = [&](const QString& text) {
        for (const auto& note : notes.AsList())
            if (note->Data().Text == text)
                notes.Remove(note);
    };
    const auto getTop = [&](const QString& text) {
        return table.rowViewportPosition(int(GetRowTexts().indexOf(text)));
    };
    const auto moveMouseTo = [&](int row) {
        const QPointF position = table.visualRect(table.model()->index(row, 0)).center();
        QHoverEvent hover(QEvent::HoverMove, position, {}, {});
        QApplication::sendEvent(table.viewport(), &hover);
    };
    int removedCount = 0;
    const auto addAndRemoveRows = [&](int count) {
        for (int i = 0; i < count; ++i)
            notes.Add("a " + QString::number(i));
        remove(QStringLiteral("n %1").arg(removedCount++, 3, 10, QChar('0')));
        clock.Advance(200);
        ASSERT_TRUE(RunUntil([&] { return grid.IsComplete() && GetRowTexts().size() == int(notes.Count()); }));
    };
    // Five changes are applied one by one. For 150 changes, the list is reloaded.
    for (const int count : {5, 150}) {
        SCOPED_TRACE(count);
        table.ScrollRowTo(int(GetRowTexts().indexOf("n 040")), -7);
        const int top = getTop("n 040");
        addAndRemoveRows(count);
        EXPECT_EQ(getTop("n 040"), top) << "the top row has moved";

        ClickRow(int(GetRowTexts().indexOf("n 042")));
        const int selected = getTop("n 042");
        remove("n 041");
        addAndRemoveRows(count);
        EXPECT_EQ(getTop("n 042"), selected) << "the selected row has moved";

        moveMouseTo(int(GetRowTexts().indexOf("n 044")));
        const int hovered = getTop("n 044");
        remove("n 042");
        addAndRemoveRows(count);
        EXPECT_EQ(getTop("n 044"), hovered) << "the row under the mouse has moved";
        EXPECT_EQ(table.HoveredRow(), GetRowTexts().indexOf("n 044"));
        notes.Add("n 042");
        QHoverEvent leave(QEvent::HoverLeave, {}, {}, {});
        QApplication::sendEvent(table.viewport(), &leave);
        grid.SelectNothing();
    }
    table.verticalScrollBar()->setValue(0);
    addAndRemoveRows(5);
    EXPECT_EQ(table.verticalScrollBar()->value(), 0) << "new rows at the top of the list aren't visible";
}

TEST_F(GridVMTest, NoRowCountsAsSelectedUntilANewSearchHasFinished) {
    for (int i = 0; i < 100'000; ++i)
        notes.Add(QStringLiteral("%1 %2").arg(i % 20'000 == 0 ? "needle" : "hay").arg(i));
    ProcessChanges();
    NoteGrid grid(table, notes, [&] { return FilterData(search); });
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    search = "needle";
    grid.UpdateContent();
    ASSERT_FALSE(grid.IsComplete());
    table.selectAll();
    EXPECT_EQ(grid.SelectedItemCount(), 0);
    EXPECT_EQ(grid.SelectedIndex(), -1);
    EXPECT_TRUE(grid.CachedSelection()->empty());
    EXPECT_TRUE(WaitFor(grid.ReadSelectionAsync({}))->empty());
    EXPECT_EQ(grid.SelectedItem(), nullptr);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    EXPECT_EQ(grid.SelectedItemCount(), 5);

    ClickHeader(TextColumn);
    ASSERT_EQ(grid.SelectedItemCount(), 5) << "no row counts as selected while the list is only being sorted";
}

TEST_F(GridVMTest, ShiftExtendsTheSelectionFromTheRowThatWasDoubleClicked) {
    for (const char* text : {"a", "b", "c", "d"})
        notes.Add(text);
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    ClickRow(0);
    ClickRow(2, Qt::ShiftModifier);
    QTest::mouseDClick(table.viewport(), Qt::LeftButton, Qt::ShiftModifier,
                       table.visualRect(table.model()->index(2, 0)).center());
    ASSERT_EQ(GetSelectedTexts(grid), QStringList("c"));
    ClickRow(3, Qt::ShiftModifier);
    EXPECT_EQ(GetSelectedTexts(grid), (QStringList{"c", "d"}));
}

TEST_F(GridVMTest, ADoubleClickOpensOnlyTheRecordThatWasClickedFirst) {
    notes.Add("ash");
    notes.Add("elm");
    notes.Add("oak");
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    const auto middle = table.visualRect(table.model()->index(1, 0)).center();
    DoubleClick(*table.viewport(), middle);
    ASSERT_EQ(grid.doubleClicked.size(), 1u);
    EXPECT_EQ(grid.doubleClicked[0]->Data().Text, "elm");
    EXPECT_EQ(grid.SelectNextItem()->Data().Text, "oak");
    EXPECT_EQ(grid.SelectNextItem(), nullptr);
    EXPECT_EQ(grid.SelectPreviousItem()->Data().Text, "elm");

    const auto emptyArea = QPoint(20, table.viewport()->height() - 5);
    DoubleClick(*table.viewport(), emptyArea);
    EXPECT_EQ(grid.doubleClicked.size(), 1u);
    ClickRow(1);
    QTest::mouseClick(table.viewport(), Qt::LeftButton, Qt::ControlModifier, emptyArea);
    QTest::mouseDClick(table.viewport(), Qt::LeftButton, Qt::ControlModifier, emptyArea);
    EXPECT_EQ(grid.SelectedItemCount(), 1);
    EXPECT_EQ(grid.doubleClicked.size(), 1u) << "a double click on the empty area opened the selected record";

    // Sends only the second click of a double click. Since the first one, the rows under the mouse have moved.
    const auto sendSecondClick = [&](QPoint position) {
        QMouseEvent event(QEvent::MouseButtonDblClick, position, table.viewport()->mapToGlobal(position),
                          Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(table.viewport(), &event);
    };
    ClickRow(1);
    const auto alder = notes.Add("alder");
    ProcessChanges();
    sendSecondClick(middle);
    ASSERT_EQ(grid.doubleClicked.size(), 2u);
    EXPECT_EQ(grid.doubleClicked[1]->Data().Text, "elm");
    ClickRow(0);
    notes.Remove(alder);
    ProcessChanges();
    sendSecondClick(table.visualRect(table.model()->index(0, 0)).center());
    EXPECT_EQ(grid.doubleClicked.size(), 2u) << "the record that took the place of the clicked one was opened";
}

TEST_F(GridVMTest, ALongListIsLoadedWithoutBlockingTheMainThread) {
    for (int i = 0; i < 100'000; ++i)
        notes.Add(QStringLiteral("note %1").arg(i * 7919 % 100'000, 5, 10, QChar('0')));
    ProcessChanges();
    NoteGrid grid(table, notes, nullptr);
    QElapsedTimer blockedTime;
    blockedTime.start();
    grid.UpdateContent();
    EXPECT_LT(blockedTime.elapsed(), 200) << "UpdateContent has blocked the main thread";
    EXPECT_FALSE(grid.IsComplete());
    const auto newNote = notes.Add("a late one");
    grid.SelectItem(newNote);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    ProcessChanges();
    EXPECT_EQ(grid.ItemCount(), 100'001);
    EXPECT_EQ(table.model()->index(0, 0).data().toString(), "a late one");
    EXPECT_EQ(table.model()->index(100'000, 0).data().toString(), "note 99999");
}

TEST_F(GridVMTest, ALargeSelectionIsReadInTimeSlicesWhileAnotherRowIsRemoved) {
    for (int i = 0; i < 70'000; ++i)
        notes.Add(QStringLiteral("note %1").arg(i, 5, 10, QChar('0')));
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    // These ranges overlap, and the first one isn't at the top.
    for (const auto& [first, last] : {std::pair(30'000, 69'998), {5, 40'000}, {1, 2}})
        table.selectionModel()->select({table.model()->index(first, 0), table.model()->index(last, 0)},
                                       QItemSelectionModel::Select | QItemSelectionModel::Rows);
    auto expected = notes.AsList();
    const auto top = expected.front();
    for (const int unselected : {69'999, 4, 3, 0})
        expected.erase(expected.begin() + unselected);
    EXPECT_EQ(grid.SelectedItemCount(), 69'996);
    EXPECT_EQ(grid.SelectedIndex(), 1);

    notes.CollectionChanged({CollectionChange<Note>::Removed, top});
    auto reading = grid.ReadSelectionAsync({});
    EXPECT_FALSE(reading.isReady());
    const auto selected = WaitFor(std::move(reading));
    EXPECT_TRUE(*selected == expected);
    EXPECT_EQ(grid.CachedSelection(), selected) << "the large selection was read twice";
    EXPECT_TRUE(grid.SelectedItems() == expected);
    EXPECT_EQ(grid.SelectedIndex(), 0);
}

TEST_F(GridVMTest, ASelectionOfManySeparateRowsIsReplacedAndSortedQuickly) {
    constexpr int RowCount = 40'000;
    for (int i = 0; i < RowCount; ++i)
        notes.Add(QStringLiteral("note %1").arg(i, 5, 10, QChar('0')), i % 2);
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    std::vector<int> everySecond;
    for (int row = 1; row < RowCount; row += 2)
        everySecond.push_back(row);

    QElapsedTimer duration;
    duration.start();
    int changeCount = 0;
    const Connection onSelection = grid.SelectionChanged.connect([&] { ++changeCount; });
    table.SelectRows(everySecond);
    table.grab();
    table.selectAll();
    EXPECT_EQ(grid.SelectedItemCount(), RowCount);
    table.SelectRows(everySecond);
    ClickRow(2, Qt::ControlModifier);
    EXPECT_EQ(grid.SelectedItemCount(), RowCount / 2 + 1);
    ClickRow(1, Qt::ControlModifier);
    EXPECT_EQ(grid.SelectedItemCount(), RowCount / 2);
    EXPECT_EQ(changeCount, 5);
    ClickRow(1);
    table.SelectRows(everySecond);
    ClickRow(5, Qt::ShiftModifier);
    EXPECT_EQ(table.SelectedRows(), (std::vector{1, 2, 3, 4, 5}));

    table.SelectRows(everySecond);
    ClickHeader(NumberColumn);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    EXPECT_EQ(table.SelectedRanges(), (std::vector<NSVLTableView::RowRange>{{RowCount / 2, RowCount}}));
    EXPECT_LT(duration.elapsed(), 30'000) << "selecting or sorting is slow again: it once took minutes";
}

TEST_F(GridVMTest, ALongListAppliesSlowChangesInTimeSlicesAndLosesNone) {
    for (int i = 0; i < 3000; ++i)
        notes.Add("note " + QString::number(i));
    ProcessChanges();
    clock.Advance(200);
    // Each change asks for the filter, which takes a whole time slice here.
    NoteGrid grid(table, notes, [] {
        for (const TimeSlice timeSlice; !timeSlice.IsOver();) {
        }
        return FilterData();
    });
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));

    std::vector<int> counts;
    const Connection onChanged = grid.Changed.connect([&] { counts.push_back(grid.ItemCount()); });
    notes.Add("b");
    notes.Remove(notes.Add("gone again"));
    notes.Add("a");
    clock.Advance(200);
    ASSERT_TRUE(RunUntil([&] { return GetRowTexts().first() == "a"; }));
    EXPECT_GE(counts.size(), 3) << "the list applied several changes in one time slice";
    EXPECT_EQ(GetRowTexts().first(3), (QStringList{"a", "b", "note 0"}));
}

TEST_F(GridVMTest, ARecordThatIsSelectedDuringAReloadIsVisibleAfterwards) {
    NotePtr wanted;
    for (int i = 0; i < 5000; ++i)
        if (const auto note = notes.Add(QStringLiteral("%1 %2").arg(i < 2500 ? "hay" : "needle").arg(i)); i == 2500)
            wanted = note;
    ProcessChanges();
    NoteGrid grid(table, notes, [&] { return FilterData(search); });
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    search = "needle";
    grid.UpdateContent();
    grid.SelectItem(wanted);
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    EXPECT_EQ(grid.SelectedItem(), wanted);
    EXPECT_TRUE(table.viewport()->rect().intersects(table.visualRect(table.currentIndex())))
        << "the selected row is out of view";
}

TEST_F(GridVMTest, AColumnGrowsForALongerNumberInANewRow) {
    for (int count = 0; count < 50; ++count)
        notes.Add("oak", count);
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    const int oldWidth = table.Header().sectionSize(NumberColumn);
    notes.Add("ash", 123'456'789);
    grid.UpdateContent();
    ASSERT_TRUE(RunUntil([&] { return table.model()->index(0, 0).data() == "ash"; }));
    const int newWidth = table.Header().sectionSize(NumberColumn);
    EXPECT_GT(newWidth, oldWidth) << "the column doesn't grow when the list is reloaded";

    notes.Add("alder", 1'234'567'890);
    ProcessChanges();
    ASSERT_EQ(GetRowTexts()[0], "alder");
    EXPECT_GT(table.Header().sectionSize(NumberColumn), newWidth)
        << "the column doesn't grow when a single row is added";
}

TEST_F(GridVMTest, TheMenuKeyOpensAVisibleMenuForTheSelectedRows) {
    for (int count = 0; count < 200; ++count)
        notes.Add("oak", count);
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    std::vector<QPoint> menuPositions;
    const Connection onMenu = table.MenuRequested.connect([&](QPoint position) { menuPositions.push_back(position); });
    const auto pressMenuKey = [&] {
        QContextMenuEvent event(QContextMenuEvent::Keyboard, {}, {});
        QApplication::sendEvent(&table, &event);
    };
    const auto isVisible = [&](QPoint position) {
        return table.viewport()->rect().contains(table.viewport()->mapFromGlobal(position));
    };
    // So many rows may be loaded in several time slices.
    ASSERT_TRUE(RunUntil([&] { return grid.IsComplete(); }));
    table.selectAll();
    ASSERT_FALSE(table.currentIndex().isValid());
    pressMenuKey();
    ASSERT_EQ(menuPositions.size(), 1u);
    EXPECT_TRUE(isVisible(menuPositions[0]));
    EXPECT_EQ(table.SelectedRowCount(), 200);

    table.SelectRows({0, 1, 2});
    ClickRow(1, Qt::ControlModifier);
    pressMenuKey();
    EXPECT_EQ(table.SelectedRows(), (std::vector{0, 2})) << "the menu key has changed the selection";

    ClickRow(0);
    table.verticalScrollBar()->setValue(table.verticalScrollBar()->maximum());
    pressMenuKey();
    ASSERT_EQ(menuPositions.size(), 3u);
    EXPECT_TRUE(isVisible(menuPositions[2]));
    QTest::keyClick(&table, Qt::Key_F10, Qt::ShiftModifier);
    EXPECT_EQ(menuPositions.size(), 4u);
}

TEST_F(GridVMTest, ColumnsFitTheirTextsUntilTheUserResizesThem) {
    Dbs::Options().ChangeView(ViewSectionID::Batches, [](ViewSection& section) {
        section.Settings.Active().Columns.Columns.emplace_back(ColumnID::BatchNote);
    });
    NoteGrid grid(table, notes, nullptr);
    auto& header = table.Header();
    const int defaultWidth = ViewColumn(ColumnID::BatchAssetCount).Width;
    notes.Add("oak", 1'234'567'890);
    grid.UpdateContent();
    const int widthOfLongNumber = header.sectionSize(NumberColumn);
    EXPECT_GT(widthOfLongNumber, defaultWidth);
    EXPECT_EQ(header.length(), table.viewport()->width()) << "the widest text column doesn't fill the list";

    table.resize(60, 400);
    EXPECT_GT(header.sectionSize(NumberColumn), defaultWidth) << "the number is cut off";
    table.resize(500, 400);

    header.resizeSection(NumberColumn, 33);
    EXPECT_EQ(header.sectionSize(NumberColumn), 33) << "the user can't make the column narrower than its text";
    EXPECT_EQ(grid.ActiveView().Columns.Columns[1].Width, 33);
    EXPECT_EQ(grid.ActiveView().Columns.Columns[0].Width, ViewColumn(ColumnID::BatchName).Width)
        << "a width that the user hasn't chosen was stored";
    table.resize(900, 400);
    EXPECT_EQ(header.sectionSize(NumberColumn), 33);
    EXPECT_EQ(header.length(), table.viewport()->width());

    table.resize(60, 400);
    EXPECT_EQ(header.sectionSize(TextColumn), ViewColumn(ColumnID::BatchName).Width)
        << "a column is narrower than its default width";
}

TEST_F(GridVMTest, ADraggedColumnKeepsItsWidthUntilTheUserFitsAllColumnsToTheList) {
    notes.Add("oak", 1'234'567'890);
    NoteGrid grid(table, notes, nullptr);
    grid.UpdateContent();
    auto& header = table.Header();
    const int numberWidth = header.sectionSize(NumberColumn), textWidth = header.sectionSize(TextColumn);
    ASSERT_EQ(header.length(), table.viewport()->width());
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

    ChooseFromMenu([&] { RightClick(*header.viewport(), {5, 5}); }, {"Fit Columns to Width"});
    EXPECT_EQ(header.length(), table.viewport()->width());
    EXPECT_EQ(header.sectionSize(NumberColumn), numberWidth);
    table.resize(numberWidth + 100, 400);
    ChooseFromMenu([&] { RightClick(*header.viewport(), {5, 5}); }, {"Fit Columns to Width"});
    EXPECT_EQ(header.length(), table.viewport()->width());
    EXPECT_EQ(header.sectionSize(NumberColumn), numberWidth) << "the number was cut off instead of the text";
    const int fittedWidth = header.sectionSize(TextColumn);
    grid.AddTableViewColumns();
    EXPECT_EQ(header.sectionSize(TextColumn), fittedWidth) << "the width wasn't stored";

    table.resize(numberWidth + 40, 400);
    const int oldLength = header.length();
    ChooseFromMenu([&] { RightClick(*header.viewport(), {5, 5}); }, {"Fit Columns to Width"});
    EXPECT_LT(header.length(), oldLength) << "the columns didn't get narrower, although they don't fit";
    header.resizeSection(NumberColumn, numberWidth - 20);
    const int lengthAfterNarrowing = header.length();
    ChooseFromMenu([&] { RightClick(*header.viewport(), {5, 5}); }, {"Fit Columns to Width"});
    EXPECT_EQ(header.length(), lengthAfterNarrowing) << "fitting the columns made them wider";

    for (int i = 0; i < 60; ++i)
        notes.Add("elm");
    const QString last = "zelkovas at the end";
    notes.Add(last);
    grid.UpdateContent();
    table.resize(numberWidth + 200, 400);
    table.scrollToBottom();
    ChooseFromMenu([&] { RightClick(*header.viewport(), {5, 5}); }, {"Fit Columns to Width"});
    EXPECT_GT(header.sectionSize(TextColumn), table.fontMetrics().horizontalAdvance(last))
        << "the text of a visible row is cut off";
}

} // namespace

} // namespace Velmora
