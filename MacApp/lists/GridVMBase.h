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

/// What all lists have in common, whatever they list: the columns of the stored view, sorting by a click on a header,
/// the menus, and the row height. Every change of the layout is kept in the options.
class GridVMBase : protected GridRows {
public:
    GridVMBase(NSVLTableView& table, ViewSectionID section, bool allowItemContextMenu);
    Q_DISABLE_COPY_MOVE(GridVMBase)

    /// Builds the columns of the section's active view. The rows keep their order and their selection.
    void AddTableViewColumns();

    /// Sorts as that view was sorted last.
    void InitSorting();

    /// Reads all headers in the current language.
    void LocalizeColumns();

    /// The view that the list shows, looked up afresh.
    const ViewSetting& ActiveView() const;

    /// What the list says while it has no rows though the user searches for nothing.
    void SetEmptyPhrase(std::optional<Phrase> phrase) { emptyPhrase_ = phrase; }

    /// Tells whether more than the search may hide records. A list without hits says so then.
    std::function<bool()> HasFilter;

    void KeepColumnVisible(ColumnID column) { widths_.KeepColumnVisible(column); }

    NSVLTableView& Table() { return table_; }

protected:
    /// Gives the table its rows, once there is somebody to ask for them, and takes them away in time.
    void AttachModel();
    void DetachModel();

    /// Qt's header of the rows takes memory for all of them in one go: 8 bytes a row, and room to grow. The first touch
    /// of each page is what costs time, so the pool touches as much for it. `bench/run sales-open-hold` tells.
    static Task<> PreallocateRowMemory(size_t rows);

    /// The columns that the header menu offers.
    virtual ColumnMenu HeaderContextMenuItems() const = 0;

    virtual GridMenu ContextMenu() const { return {}; }

    /// The command of a menu that a key runs, if one does. Backspace does as Delete.
    static std::optional<int> FindCommandForKey(const QKeyEvent& event, const GridMenu& menu);

    /// Whether a command of the row menu may run on the selection.
    virtual CommandState GetCommandState(int) { return {}; }

    virtual void ExecCommand(int) {}

    /// Sorts and draws the rows again, by SortProperty.
    virtual void OnSortChanged() = 0;

    /// What SetEmptyPhrase has set, unless the list knows better why it is empty.
    virtual std::optional<Phrase> EmptyPhrase() const { return emptyPhrase_; }

    /// What the user searches for, so that a list without hits can say so.
    void UpdateEmptyText(const QString& text);

    GridModel& Model() { return model_; }

    const QString& SortProperty() const { return sortProperty_; }

    bool SortAscending() const { return sortAscending_; }

private:
    void ChangeView(const std::function<void(ViewSetting&)>& change);
    void UpdateSortIndicator();
    void OnSectionClicked(int column);
    void OnSectionResized(int section, int width);
    void StoreWidths();
    /// The menu deletes itself once it closes. Nothing waits for it, since a link on a page may change the section
    /// under it.
    QMenu& MakeMenu();
    /// Carries out what the user has chosen from a menu, when the menu has returned and if the list is still there.
    void ConnectMenuAction(const QAction& menuEntry, std::function<void()> command);
    void ShowRowMenu(QPoint position);
    void ShowHeaderMenu(QPoint position);
    void AddColumnChooser(QMenu& menu);
    void AddRowHeightChoices(QMenu& menu);
    void FitColumns();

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
