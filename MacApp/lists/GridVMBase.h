#pragma once

#include "appkit/NSVLTableView.h"
#include "base/Task.h"
#include "grids/GridCommand.h"
#include "lists/ColumnWidths.h"
#include "settings/ViewSections.h"

class QAction;
class QKeyEvent;
class QMenu;

namespace Velmora {

/// The part of a list that doesn't depend on the kind of its records: the columns of the stored view, sorting by a
/// click on a header, the menus, and the row height. `Dbs::Options` stores every change that the user makes to them.
class GridVMBase : protected GridRows {
public:
    GridVMBase(NSVLTableView& table, ViewSectionID section, bool allowItemContextMenu);
    Q_DISABLE_COPY_MOVE(GridVMBase)

    /// Creates the columns of the section's active view. A view is a stored set of columns with their widths and order.
    /// The rows keep their order and their selection.
    void AddTableViewColumns();

    /// Sorts the list as the user last sorted the active view.
    void InitSorting();

    /// Shows the headers in the current language.
    void LocalizeColumns();

    /// Returns the section's active view. It changes when the user chooses another view above the list.
    const ViewSetting& ActiveView() const;

    /// Sets the text that the empty list shows while the user isn't searching.
    void SetEmptyPhrase(std::optional<Phrase> phrase) { emptyPhrase_ = phrase; }

    /// Returns true if records may be hidden for another reason than the search: by a filter or by the active batch. If
    /// a search finds nothing, the list then says that there may be more.
    std::function<bool()> HasFilter;

    void SetAlwaysVisibleColumn(ColumnID column) { widths_.SetAlwaysVisibleColumn(column); }

    NSVLTableView& Table() { return table_; }

protected:
    /// Connects the table with the rows. The constructor of the derived class must call this, because the table then
    /// reads the rows through virtual functions. The destructor must call DetachModel for the same reason.
    void AttachModel();
    void DetachModel();

    /// Prepares memory for a list of this many rows. The table's vertical header allocates 8 bytes for each row, and
    /// some more to grow. The first access to each page of new memory takes time, and would block the main thread. So
    /// this function allocates such a block, lets the thread pool write to it, and frees it again. The header then gets
    /// the same block.
    ///
    /// `bench/run sales-open-hold` measures the effect.
    static Task<> PreallocateRowMemory(size_t rows);

    /// Returns the columns that the user can choose in the header's menu.
    virtual ColumnMenu HeaderContextMenuItems() const = 0;

    virtual GridMenu ContextMenu() const { return {}; }

    /// Returns the menu's command for this key, or nothing if the menu has none. Backspace counts as Delete.
    static std::optional<int> FindCommandForKey(const QKeyEvent& event, const GridMenu& menu);

    /// Returns whether a command of the context menu can run on the selected records. Also returns its title if this
    /// depends on them.
    virtual CommandState GetCommandState(int) { return {}; }

    virtual void ExecCommand(int) {}

    /// Called after the user has pressed a mouse button on a row, even if the row was already selected.
    virtual void OnRowPressed() {}

    /// Called after SortProperty or SortAscending may have changed. Sorts the rows.
    virtual void OnSortChanged() = 0;

    /// Returns the text for the empty list. By default it is the one of SetEmptyPhrase, but a derived class may know
    /// better why the list is empty.
    virtual std::optional<Phrase> EmptyPhrase() const { return emptyPhrase_; }

    /// Updates the text that the empty list shows. `text` is what the user searches for, or empty.
    void UpdateEmptyText(const QString& text);

    GridModel& Model() { return model_; }

    const QString& SortProperty() const { return sortProperty_; }

    bool SortAscending() const { return sortAscending_; }

private:
    void EditViewSettings(const std::function<void(ViewSetting&)>& change);
    void UpdateSortIndicator();
    void OnSectionClicked(int column);
    void OnSectionResized(int section, int width);
    void StoreWidths();
    /// Creates a menu that deletes itself when it closes. No function may wait for it: the program may open another
    /// section meanwhile, which destroys this list.
    QMenu& MakeSelfDeletingMenu();
    /// Runs the command when the user chooses this menu entry. The command begins after the menu's own code has
    /// returned, and only if this list still exists.
    void ConnectMenuAction(const QAction& menuEntry, std::function<void()> command);
    void ShowRowMenu(QPoint position);
    void ShowHeaderMenu(QPoint position);
    void AddColumnChooser(QMenu& menu);
    void AddRowHeightChoices(QMenu& menu);
    void FitColumnsIntoListWidth();

    NSVLTableView& table_;
    const ViewSectionID section_;
    const bool allowItemContextMenu_;
    GridModel model_;
    ColumnWidths widths_;
    std::optional<Phrase> emptyPhrase_;
    QString sortProperty_;
    bool sortAscending_ = false;
    std::vector<Connection> connections_;
    QObject context_;
};

} // namespace Velmora
