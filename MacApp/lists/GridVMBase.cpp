/*
 * Connects a table to its model, its column widths and the stored view settings of one section,
 * and handles the menus and header clicks. The stored settings lead: a sort click or a column,
 * sort or height choice changes them first, and the table is then updated from them or from the
 * same value. Widths go the other way, from the table into the settings. AttachModel has to run
 * before the list can show anything, and the derived class has to call DetachModel before its rows
 * go away. Menu commands run later through the main thread's queue, so they check again whether
 * they still apply.
 */
#include "lists/GridVMBase.h"

#include "appkit/Announcement.h"
#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "lists/GridCellDelegate.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"

#include <QMenu>
#include <QPointer>
#include <QScrollBar>
#include <QStringBuilder>

#include <span>

namespace Velmora {

namespace {

struct RowHeightChoice {
    int height;
    Phrase phrase;
};

// AddRowHeightChoices ticks the entry whose height equals the stored one exactly. With a stored
// height that isn't in this table, no entry is ticked.
constexpr RowHeightChoice RowHeights[] = {
    {20, Phrase::Smallest}, {30, Phrase::VerySmall}, {40, Phrase::Small},   {50, Phrase::RowHeightMedium},
    {60, Phrase::Large},    {80, Phrase::VeryLarge}, {110, Phrase::Largest}};

/// Returns the name that screen readers speak for the list.
Phrase GetAccessibleName(ViewSectionID section) {
    using enum ViewSectionID;
    switch (section) {
    case Assets:
        return Phrase::AssetsSection;
    case UploadNew:
        return Phrase::New;
    case UploadQueue:
        return Phrase::Queued;
    case Releases:
    case AssetsWindowReleases:
    case AssetListReleases:
        return Phrase::ReleasesSection;
    case Reviews:
        return Phrase::Reviews;
    case Sales:
        return Phrase::Sales;
    case Statements:
        return Phrase::Statements;
    case Terms:
        return Phrase::Keywords;
    case Boards:
        return Phrase::Boards;
    case Briefs:
        return Phrase::Briefs;
    case History:
    case UploadHistory:
    case SyncHistory:
        return Phrase::History;
    // A section without its own case is announced as batches, so a new section with other contents
    // needs a case above.
    default:
        return Phrase::Batches;
    }
}

// Only the first character of the hotkey counts. Qt's key codes for Latin letters are those of the
// capitals, so 'c' has to become 'C' to equal Qt::Key_C. Without a hotkey the result is an empty
// sequence, which FindCommandForKey skips.
QKeySequence GetKeySequence(const GridCommand& command) {
    if (command.Hotkey.isEmpty())
        return {};
    const QChar letter = command.Hotkey[0];
    const int key = letter == '\r'   ? int(Qt::Key_Return)
                    : letter == '\b' ? int(Qt::Key_Delete)
                                     : letter.toUpper().unicode();
    Qt::KeyboardModifiers modifiers;
    switch (command.Modifier) {
    case GridHotkeyModifier::None:
        break;
    case GridHotkeyModifier::Control:
    case GridHotkeyModifier::Command:
        modifiers = Qt::ControlModifier;
        break;
    case GridHotkeyModifier::ControlShift:
    case GridHotkeyModifier::CommandShift:
        modifiers = Qt::ControlModifier | Qt::ShiftModifier;
        break;
    case GridHotkeyModifier::CommandOption:
        modifiers = Qt::ControlModifier | Qt::AltModifier;
        break;
    }
    return QKeySequence(QKeyCombination(modifiers, Qt::Key(key)));
}

} // namespace

// Returns the command of the best matching menu entry, or nothing if no entry matches. Backspace
// counts as Delete, because GetKeySequence turns '\b' into Delete. Separators are null entries and
// never match.
std::optional<int> GridVMBase::FindCommandForKey(const QKeyEvent& event, const GridMenu& menu) {
    const int key = event.key() == Qt::Key_Backspace ? int(Qt::Key_Delete) : event.key();
    std::optional<int> command;
    // Starts below 0, so that an entry without modifiers, whose value is 0, can match as well.
    int maxModifiers = -1;
    for (const auto& entry : menu) {
        const QKeySequence keys = entry ? GetKeySequence(*entry) : QKeySequence();
        if (keys.isEmpty() || keys[0].key() != key)
            continue;
        // If the user presses Ctrl+Alt+C, the command for Ctrl+C matches, too. So prefer the one with more modifiers.
        const auto modifiers = keys[0].keyboardModifiers();
        // Modifiers are bit flags, so a combination that contains another one has the larger
        // number: Ctrl+Shift (0x06000000) beats Ctrl (0x04000000). If two entries have the same
        // keys, the first one wins, because the comparison is strict.
        if ((event.modifiers() & modifiers) == modifiers && int(modifiers) > maxModifiers) {
            maxModifiers = int(modifiers);
            command = entry->Command;
        }
    }
    return command;
}

GridVMBase::GridVMBase(NSVLTableView& table, ViewSectionID section, bool allowItemContextMenu)
    : table_(table),
      section_(section),
      allowItemContextMenu_(allowItemContextMenu),
      model_(*this),
      widths_(table, model_) {
    // A view doesn't take ownership of its delegate, so the table becomes the parent and deletes
    // it.
    table_.setItemDelegate(new GridCellDelegate(&table_));
    auto& header = table_.Header();
    // With `context_` as the receiver, Qt drops these connections when `context_` is destroyed,
    // even if the table lives on. Exceptions are caught inside the handlers because they must not
    // travel through Qt's signal code.
    QObject::connect(&header, &QHeaderView::sectionClicked, &context_,
                     [this](int column) { RunCatchingExceptions([&] { OnSectionClicked(column); }); });
    QObject::connect(&header, &QHeaderView::sectionResized, &context_, [this](int section, int, int width) {
        RunCatchingExceptions([&] { OnSectionResized(section, width); });
    });
    ConnectCatchingExceptions(&table_, &QTableView::pressed, &context_, [this] { OnRowPressed(); });
    QObject::connect(&model_, &GridModel::modelReset, &context_, [this] { widths_.WidenForNewRows(); });
    // Only the first row of an insertion is measured. That is enough for GridVM, whose InsertItem
    // adds one row at a time.
    QObject::connect(&model_, &GridModel::rowsInserted, &context_, [this](const QModelIndex&, int row) {
        widths_.DistributeWidth();
        widths_.WidenForRow(row);
    });
    QObject::connect(&model_, &GridModel::dataChanged, &context_,
                     [this](const QModelIndex& cell) { widths_.WidenForRow(cell.row()); });
    QObject::connect(table_.verticalScrollBar(), &QScrollBar::valueChanged, &context_,
                     [this] { widths_.WidenAfterScrolling(); });
    connections_.emplace_back(header.MenuRequested.connect([this](QPoint position) { ShowHeaderMenu(position); }));
    connections_.emplace_back(table_.Resized.connect([this] { widths_.DistributeWidth(); }));
    connections_.emplace_back(table_.MenuRequested.connect([this](QPoint position) { ShowRowMenu(position); }));
}

// Call this from the constructor of the final class, as GridVM::SetRecordSource does: InitSorting
// calls the virtual OnSortChanged, which wouldn't reach an override from the base constructor. The
// columns come before the sorting, because the sort arrow is looked up among the model's columns.
void GridVMBase::AttachModel() {
    table_.setModel(&model_);
    table_.setAccessibleName(Env::rsc(GetAccessibleName(section_)));
    AddTableViewColumns();
    InitSorting();
}

// GridVM calls this before it moves or destroys its rows, so that the table can't ask for rows
// that are gone. The table's selection goes with the model, so save it first, as TakeState does.
void GridVMBase::DetachModel() {
    table_.setModel(nullptr);
}

Task<> GridVMBase::PreallocateRowMemory(size_t rows) {
    constexpr size_t BytesPerRow = 12;
    // The first write to new memory is slow, so let a thread of the pool do it. Allocate the memory here, on the main
    // thread: it is freed when this function ends, and the main thread's heap then gives it to the table.
    QByteArray memory(qsizetype(rows * BytesPerRow), Qt::Uninitialized);
    // For a million rows this fills 12,000,000 bytes. The span stays valid meanwhile, because
    // `memory` belongs to this coroutine, which continues only after the pool has finished.
    co_await OnPool([bytes = std::span(memory.data(), size_t(memory.size()))] { std::ranges::fill(bytes, 0); });
}

const ViewSetting& GridVMBase::ActiveView() const {
    return Dbs::Options().View(section_).Settings.Active();
}

// Changes only the stored settings of the active view. The caller has to update the table itself,
// for example with AddTableViewColumns or InitSorting.
void GridVMBase::EditViewSettings(const std::function<void(ViewSetting&)>& change) {
    Dbs::Options().EditViewSettings(section_, [&](ViewSection& section) { change(section.Settings.Active()); });
}

// Creates the table's columns anew from the stored view. Stored columns without a definition are
// left out, so table and stored indexes can differ: if the view has A, an unknown column and B,
// then B is column 1 in the table but 2 in the settings.
void GridVMBase::AddTableViewColumns() {
    std::vector<const ColumnBase*> columns;
    std::vector<int> widths;
    for (const ViewColumn& column : ActiveView().Columns.Columns)
        if (const auto* definition = column.ColumnDef()) {
            columns.push_back(definition);
            widths.push_back(column.Width);
        }
    const auto selection = table_.SaveSelection();
    const int scrollPosition = table_.verticalScrollBar()->value();
    // While there are no stored widths, OnSectionResized ignores every section, since even section
    // 0 isn't below a size of 0. Otherwise, resizes caused by the column change could be stored as
    // if the user had made them.
    widths_.SetStoredWidths({});
    model_.SetColumns(columns);
    table_.SetRowHeight(ActiveView().RowHeight);
    widths_.SetStoredWidths(widths);
    table_.RestoreSelection(selection);
    // This comes after the row height is set, because a scroll bar limits its value to its range,
    // and that range depends on the height of the rows.
    table_.verticalScrollBar()->setValue(scrollPosition);
    UpdateSortIndicator();
}

// Puts the arrow on the first column with the sort property, or shows none (-1) if there is no
// such column. After the sorted column is removed, the list keeps its order, because
// `sortProperty_` doesn't change.
void GridVMBase::UpdateSortIndicator() {
    int sortColumn = -1;
    for (int column = 0; column < model_.columnCount() && sortColumn < 0; ++column)
        if (model_.Column(column).Property == sortProperty_)
            sortColumn = column;
    table_.Header().setSortIndicator(sortColumn, sortAscending_ ? Qt::AscendingOrder : Qt::DescendingOrder);
}

// `text` is the raw search text. If it is blank, the section's own phrase explains the empty list,
// or nothing is shown if the section has none. An unset HasFilter counts as no filter.
void GridVMBase::UpdateEmptyText(const QString& text) {
    const QString searchText = text.trimmed();
    if (searchText.isEmpty()) {
        const auto emptyPhrase = EmptyPhrase();
        return table_.SetEmptyText(emptyPhrase ? Env::rsc(*emptyPhrase) : QString());
    }
    const bool isFiltered = HasFilter && HasFilter();
    table_.SetEmptyText(
        Env::rsc(isFiltered ? Phrase::NothingMatchesWithFilters : Phrase::SearchFindsNothing, searchText));
}

// Without a known sort column, the property becomes empty, and GridVM::InsertItem then appends new
// records at the end. OnSortChanged has to come last, because the reload that it may start reads
// the property and direction set here.
void GridVMBase::InitSorting() {
    const auto& columns = ActiveView().Columns;
    const auto index = columns.GetSortColumnIdx();
    const ViewColumn* column = index < 0 ? nullptr : &columns.Columns[index];
    const ColumnBase* definition = column ? column->ColumnDef() : nullptr;
    sortProperty_ = definition ? definition->Property.toString() : QString();
    sortAscending_ = column && column->SortIsAscending();
    UpdateSortIndicator();
    OnSortChanged();
}

void GridVMBase::LocalizeColumns() {
    table_.setAccessibleName(Env::rsc(GetAccessibleName(section_)));
    Q_EMIT model_.headerDataChanged(Qt::Horizontal, 0, model_.columnCount() - 1);
    // Translated captions may need more or less space, so measure them before sharing out the
    // width.
    widths_.MeasureColumns();
    widths_.DistributeWidth();
}

void GridVMBase::OnSectionClicked(int column) {
    const ColumnBase& definition = model_.Column(column);
    if (!definition.AllowSort) {
        // The header moves its arrow to a clicked column by itself, so put it back on the column
        // that really sorts the list.
        UpdateSortIndicator();
        return;
    }
    const QString property = definition.Property.toString();
    // A newly chosen property starts ascending, and another click on the same one reverses it:
    // ascending, descending, ascending. This needs the old `sortProperty_`, which InitSorting
    // replaces only afterwards.
    const bool ascending = property != sortProperty_ || !sortAscending_;
    EditViewSettings([&](ViewSetting& view) { view.Columns.SetSortProperty(property, ascending); });
    InitSorting();
    AnnounceToScreenReader(definition.Caption() % Literals::LabelSeparator
                           % Env::rsc(ascending ? Phrase::Ascending : Phrase::Descending));
}

void GridVMBase::OnSectionResized(int section, int width) {
    // Resizes made while `widths_` itself is at work, or for sections without a stored width yet,
    // must not count as the user's choice.
    if (widths_.IsResizing() || section >= int(widths_.GetStoredWidths().size()))
        return;
    widths_.SetUserWidth(section, width);
    StoreWidths();
}

void GridVMBase::StoreWidths() {
    EditViewSettings([&](ViewSetting& view) {
        // The stored view may contain columns that this version of the program doesn't know. The table doesn't show
        // them, so skip them here.
        int index = 0;
        // The stored widths have one entry per known column, in the order in which
        // AddTableViewColumns collected them. So after a column is added or removed in the
        // settings, call AddTableViewColumns before this runs again. Unknown columns keep their
        // width.
        for (ViewColumn& column : view.Columns.Columns)
            if (column.ColumnDef())
                column.Width = widths_.GetStoredWidths()[index++];
    });
}

// The menu deletes itself when it closes, or with the table if that goes first. The caller must
// not delete it.
QMenu& GridVMBase::MakeSelfDeletingMenu() {
    auto* menu = new QMenu(&table_);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    return *menu;
}

void GridVMBase::ConnectMenuAction(const QAction& menuEntry, std::function<void()> command) {
    QObject::connect(&menuEntry, &QAction::triggered, &context_, [this, command = std::move(command)] {
        // The command is copied into the posted function, because the menu and its connections may
        // be deleted before it runs. The list may be gone by then, too. In that case the QPointer
        // is null, and the command, which refers to the list, is skipped.
        PostToMainThread([context = QPointer(&context_), command] {
            if (context)
                RunCatchingExceptions(command);
        });
    });
}

void GridVMBase::ShowRowMenu(QPoint position) {
    if (!allowItemContextMenu_)
        return;
    QMenu& menu = MakeSelfDeletingMenu();
    for (const auto& entry : ContextMenu()) {
        if (!entry) {
            menu.addSeparator();
            continue;
        }
        const int command = entry->Command;
        const CommandState state = GetCommandState(command);
        // A title from the command's current state replaces the fixed text of the entry.
        // Ampersands are escaped because Qt would take them as marks for shortcut letters.
        auto* action = menu.addAction(EscapeAmpersands(state.Title.isEmpty() ? entry->Text() : state.Title));
        action->setEnabled(state.IsAllowed);
        action->setShortcut(GetKeySequence(*entry));
        ConnectMenuAction(*action, [this, command] {
            // The selected row may have been removed while the menu was open.
            if (table_.selectionModel()->hasSelection() && GetCommandState(command).IsAllowed)
                ExecCommand(command);
        });
    }
    // popup returns at once, so the list can change while the menu is open. The actions therefore
    // keep copies of what they need and no references to local variables.
    menu.popup(position);
}

void GridVMBase::ShowHeaderMenu(QPoint position) {
    const auto& columns = ActiveView().Columns.Columns;
    const auto menuColumn = size_t(table_.Header().MenuColumn());
    // The last remaining column can't be removed. If MenuColumn is negative, it becomes a huge
    // size_t, fails the comparison with the size, and disables removal.
    const bool canRemove = columns.size() > 1 && menuColumn < columns.size() && columns[menuColumn].CanBeRemoved();
    // A new column goes to the position of the clicked one. So position 0 is refused if the first
    // column can't be removed, which keeps that column in front.
    const bool canInsert = menuColumn != 0 || columns.empty() || columns[0].CanBeRemoved();

    QMenu& menu = MakeSelfDeletingMenu();
    ConnectMenuAction(*menu.addAction(EscapeAmpersands(Env::rsc(Phrase::FitColumnsToWidth))),
                      [this] { FitColumnsIntoListWidth(); });
    menu.addSeparator();
    auto* columnMenu = menu.addMenu(EscapeAmpersands(Env::rsc(Phrase::InsertColumn)));
    columnMenu->setEnabled(canInsert);
    AddColumnChooser(*columnMenu);
    auto* removeEntry = menu.addAction(EscapeAmpersands(Env::rsc(Phrase::RemoveColumn)));
    removeEntry->setEnabled(canRemove);
    // The action keeps the column's ID and not its index, because the ID still means the same
    // column if the order changes before the command runs.
    if (canRemove)
        ConnectMenuAction(*removeEntry, [this, column = columns[menuColumn].ColumnID] {
            EditViewSettings([&](ViewSetting& view) { view.Columns.Remove(column); });
            AddTableViewColumns();
        });
    menu.addSeparator();
    AddRowHeightChoices(*menu.addMenu(EscapeAmpersands(Env::rsc(Phrase::RowHeight))));
    menu.popup(position);
}

void GridVMBase::AddColumnChooser(QMenu& menu) {
    for (const auto& id : HeaderContextMenuItems()) {
        const auto* definition = id ? ColumnDefs::Find(*id) : nullptr;
        // A null ID and an ID without a definition both become a separator.
        if (!definition) {
            menu.addSeparator();
            continue;
        }
        auto* action = menu.addAction(EscapeAmpersands(definition->NameWithShortInfo()));
        action->setCheckable(true);
        // The tick only shows that the view has this column. Choosing a ticked entry moves the
        // column to the clicked position and doesn't remove it.
        action->setChecked(ActiveView().Columns.ColumnExists(*id));
        ConnectMenuAction(*action, [this, id] {
            EditViewSettings([&](ViewSetting& view) {
                view.Columns.Insert(table_.Header().MenuColumn(), ViewColumn(*id));
                // If the view already had this column, Insert has moved it and forgotten that the list is sorted by it.
                // So store this again.
                view.Columns.SetSortProperty(sortProperty_, sortAscending_);
            });
            AddTableViewColumns();
        });
    }
}

void GridVMBase::AddRowHeightChoices(QMenu& menu) {
    for (const auto& [height, phrase] : RowHeights) {
        auto* action = menu.addAction(EscapeAmpersands(Env::rsc(phrase)));
        action->setCheckable(true);
        action->setChecked(ActiveView().RowHeight == height);
        ConnectMenuAction(*action, [this, chosen = height] {
            EditViewSettings([&](ViewSetting& view) { view.RowHeight = chosen; });
            // The columns stay the same, so there is no need for AddTableViewColumns. Only the
            // widths are measured and shared out again.
            table_.SetRowHeight(chosen);
            widths_.MeasureColumns();
            widths_.DistributeWidth();
        });
    }
}

void GridVMBase::FitColumnsIntoListWidth() {
    widths_.ResetAndFit();
    // Store the new widths explicitly, because OnSectionResized ignores resizes while `widths_` is
    // making them.
    StoreWidths();
}

} // namespace Velmora
