#pragma once

#include "base/TimeSlice.h"
#include "catalogue/FilterData.h"
#include "grids/FastSort.h"
#include "grids/SharedList.h"
#include "lists/GridSelection.h"
#include "lists/GridVMBase.h"
#include "lists/ScrollKeeper.h"
#include "runtime/AppEvent.h"
#include "runtime/BusyCursor.h"
#include "runtime/Throttles.h"
#include "runtime/VL.h"
#include "store/PersistableRootCollection.h"
#include "viewmodels/ControlInterfaces.h"

#include <QScopedValueRollback>
#include <QScrollBar>
#include <boost/signals2/shared_connection_block.hpp>

#include <deque>
#include <unordered_set>

namespace Velmora {

/// Shows the records of a collection that pass a filter, sorted, in a table.
///
/// Even a list of a million records doesn't block the main thread for long: it reads the records in time slices, and
/// the thread pool sorts them. A short list is complete as soon as UpdateContent returns. When the list is reloaded or
/// other records change, the same records stay selected.
///
/// The derived classes are final, and their constructors call SetRecordSource.
template <typename T>
class GridVM : public GridVMBase, public IDataGridVM<T>, public ITableVM<T> {
public:
    using Item = std::shared_ptr<T>;
    using FilterCallback = std::function<Velmora::FilterData()>;
    /// T is const if the records never change, as in the history. FastSort needs the type without const.
    using Sort = FastSort<std::remove_const_t<T>>;

    /// The rows of a list, with their selection and scroll position.
    struct State {
        std::vector<Item> rows;
        NSVLTableView::SelectionState selection;
        typename ScrollKeeper<T>::View view;
    };

    GridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter, bool allowItemContextMenu = true)
        : GridVMBase(table, section, allowItemContextMenu), section_(section), filter_(std::move(filter)) {
        onSelection_ = table.SelectionDidChange.connect([this] {
            cachedSelection_.reset();
            if (!isProgramSelecting_) {
                scrollKeeper_.OnRowSelected();
                itemsToSelect_.clear();
                revealedItem_.reset();
            }
            if (!itemsListedWhileSelected_.empty())
                removalTimer_.Start();
            this->SelectionChanged();
        });
        onDoubleClick_ = table.DoubleClicked.connect([this](int row) {
            if (const Item item = ItemAt(row))
                DoubleAction(item);
        });
    }

    /// Returns what the section's next list needs to restore the selection and the scroll position. This list loses its
    /// rows, because copying a million of them would take too long. So delete it afterwards.
    std::shared_ptr<const State> TakeState() {
        if (stateToRestore_)
            return std::move(stateToRestore_);
        auto state = std::make_shared<State>();
        state->selection = Table().SaveSelection();
        state->view = scrollKeeper_.GetView();
        // When the user returns to the section, the mouse will be somewhere else.
        state->view.rowUnderMouse = {};
        DetachModel();
        state->rows = std::move(rows_);
        return state;
    }

    /// Restores the selection and the scroll position of an earlier list as soon as this one is complete. Records that
    /// the filter hides by then stay unselected. Call this before the first UpdateContent.
    void RestoreWhenComplete(std::shared_ptr<const State> state) {
        // The program may have already chosen what to select.
        if (itemsToSelect_.empty())
            stateToRestore_ = std::move(state);
    }

    ~GridVM() override {
        reloadStop_.request_stop();
        lifetimeStop_.request_stop();
        DetachModel();
    }

    /// Filters and sorts all records again, with the current filter.
    void UpdateContent() override {
        revealedItem_ = {};
        StartReload(ReloadReason::NewFilter);
    }

    /// Adds records that pass the filter now and aren't listed yet. Checks only the records for which `isIncluded`
    /// returns true. The listed rows stay, even if they no longer pass the filter, and are repainted.
    void AddMissingRecords(const std::function<bool(const T&)>& isIncluded) {
        if (isReloading_)
            return UpdateContent();
        const std::unordered_set<Item> listedRecords(rows_.begin(), rows_.end());
        const auto cursor = makeCursor_();
        while (const Item record = cursor())
            if (isIncluded(*record) && !listedRecords.contains(record))
                QueueChange({Change::Changed, record, {}});
        Table().viewport()->update();
    }

    void LocalizeColumns() override {
        GridVMBase::LocalizeColumns();
        UpdateEmptyText(FilterData().RawText());
    }

    ViewSectionID GetViewSectionID() const override { return section_; }

    int ItemCount() const override { return int(rows_.size()); }

    int SelectedItemCount() const override { return IsOutdated() ? 0 : GetTableView().SelectedRowCount(); }

    int SelectedIndex() const override {
        return SelectedItemCount() == 0 ? -1 : GetTableView().SelectedRanges().front().begin;
    }

    std::vector<Item> SelectedItems() const override { return *CachedSelection(); }

    /// Returns the selected records. Until the selection or the rows change, all callers share the same result.
    SharedList<T> CachedSelection() const {
        if (IsOutdated())
            return MakeSharedList(std::vector<Item>());
        if (!cachedSelection_) {
            std::vector<Item> items;
            AppendSelectedItems(items, ItemCount());
            cachedSelection_ = MakeSharedList(std::move(items));
        }
        return cachedSelection_;
    }

    /// Returns the same as CachedSelection, but reads a large selection in time slices. The caller must stop this task
    /// when the selection changes.
    Task<SharedList<T>> ReadSelectionAsync(std::stop_token stop) const {
        constexpr int MaxRowsPerTimeSlice = 60'000;
        if (IsOutdated())
            co_return CachedSelection();
        // Selecting thousands of separate ranges has just blocked the main thread for a whole time slice. So let it
        // handle other events first.
        if (constexpr size_t ManyRanges = 5000; GetTableView().SelectedRanges().size() > ManyRanges) {
            co_await Yield();
            ThrowIfStopped(stop);
        }
        std::vector<Item> items;
        while (!cachedSelection_ && !AppendSelectedItems(items, MaxRowsPerTimeSlice)) {
            co_await Yield();
            ThrowIfStopped(stop);
        }
        if (!cachedSelection_)
            cachedSelection_ = MakeSharedList(std::move(items));
        co_return CachedSelection();
    }

    Item SelectedItem() const { return ItemAt(SelectedIndex()); }

    /// Selects only these records. Records that aren't listed yet are selected as soon as they appear in the list,
    /// unless the user has selected others by then.
    void SelectItems(std::vector<Item> items) {
        stateToRestore_.reset();
        scrollKeeper_.OnRowSelected();
        itemsToSelect_ = std::move(items);
        std::ranges::sort(itemsToSelect_);
        ApplyRequestedSelection();
    }

    /// Selects these records as soon as they appear in the list. The old selection stays until then: SelectItems would
    /// deselect everything, and the asset form would hide the field in which the user may be typing.
    void SelectItemsOnceListed(std::vector<Item> items) {
        std::ranges::sort(items);
        itemsToSelect_ = std::move(items);
    }

    void SelectItem(const Item& item) { SelectItems(item ? std::vector{item} : std::vector<Item>()); }

    void SelectNothing() { SelectItem({}); }

    /// Selects only this record. If the filter hides it, the list shows it anyway until the user selects something else
    /// or changes the filter.
    void RevealItem(const Item& item) {
        revealedItem_ = item;
        SelectItem(item);
        if (!itemsToSelect_.empty())
            QueueChange({Change::Changed, item, {}});
    }

    /// For listeners of SelectionChanged: false if the program has changed the selection, for example by a search, a
    /// reload or SelectItem.
    bool WasSelectedByUser() const { return !isProgramSelecting_; }

    /// Sets the event number under which a failed reload is reported to the backend. After a failure, the list keeps
    /// its old rows.
    void ReportFailedReloadsToBackendAs(AppEvent event) { reloadFailureEvent_ = event; }

    Item SelectNextItem() override { return MoveSelection(+1); }

    Item SelectPreviousItem() override { return MoveSelection(-1); }

    void SetAllowMultiSelect(bool allow) override { Table().SetAllowsMultipleSelection(allow); }

    /// False while the list is being read or sorted again.
    bool IsComplete() const { return !isReloading_; }

    /// True while the list still shows the rows of the previous filter. No command can be meant for these rows, so none
    /// of them counts as selected.
    bool IsOutdated() const { return isReloading_ && reloadReason_ == ReloadReason::NewFilter; }

protected:
    using Change = CollectionChange<T>;

    virtual bool PassesFilter(const T& record, const Velmora::FilterData& filter) const = 0;

    /// True if the list keeps this record while it is selected, even if it no longer passes the filter after a change.
    /// The user may still be editing it, or may want to go to the next record from there.
    virtual bool StaysWhileSelected(const T&) const { return false; }

    /// Returns the function object that compares records by a column's `Property`. The direction is +1 for ascending
    /// and -1 for descending.
    virtual Sort Sorter(int direction, const QString& property) const = 0;

    virtual void DoubleAction(const Item&) {}

    /// True if a list that is scrolled to its top always stays there when rows are added. False if it may scroll to
    /// keep a row in place (see ScrollKeeper).
    virtual bool StaysAtTop() const { return false; }

    /// Returns how many imports have started that add the user's files to this list. ScrollKeeper needs this number.
    virtual int ImportCount() const { return 0; }

    /// A function that returns the next record that the list may show, or null after the last one.
    using Cursor = std::function<Item()>;

    /// Lists the records of this collection, and updates the list when they change.
    void SetRecordSource(PersistableRootCollection<T>& collection) {
        onCollection_ = collection.CollectionChanged.connect([this](const auto& change) { QueueChange(change); });
        SetRecordSource([&collection] { return collection.MakeCursor(); });
    }

    /// Lists the records that a cursor from `makeCursor` returns, and creates the columns. Each reload makes a new
    /// cursor.
    void SetRecordSource(std::function<Cursor()> makeCursor) {
        makeCursor_ = std::move(makeCursor);
        AttachModel();
    }

    /// Updates the list soon after a record was added, changed or removed.
    void QueueChange(const Change& change) {
        // After so many changes, ApplyQueuedRecordChanges reloads the list anyway, so there is no need to store more.
        if (queuedChanges_.size() > MaxQueuedChanges)
            return;
        queuedChanges_.push_back(change);
        if (!isReloading_ && queuedChanges_.size() == 1)
            ApplyQueuedRecordChangesSoon();
    }

    Velmora::FilterData FilterData() const { return filter_ ? filter_() : Velmora::FilterData(); }

    int RowCount() const final { return int(rows_.size()); }

    CellValue ValueAt(int row, ColumnID column) const override { return GetCellValue(column, *rows_[row]); }

    Item ItemAt(int row) const { return row >= 0 && row < int(rows_.size()) ? rows_[row] : Item(); }

    void OnRowPressed() final { scrollKeeper_.OnRowSelected(); }

    void OnSortChanged() final {
        // Before the first UpdateContent there is nothing to sort.
        if (reloadStop_.stop_possible())
            StartReload(ReloadReason::NewOrder);
    }

private:
    /// The main thread processes up to this many records without a pause, because that takes only a moment.
    static constexpr size_t MaxRecordsWithoutYield = 2000;
    /// After more changes than this, reloading the whole list is quicker than applying them one by one.
    static constexpr size_t MaxQueuedChanges = 100;
    /// A selected row may stay in the list although it no longer passes the filter. When the user selects another row,
    /// the list removes the old one after this delay. If it disappeared at once, other rows would move under the mouse
    /// while its button is still pressed, and would be selected, too.
    static constexpr qint64 RemovalDelayMs = 500;

    /// Why the list is reloaded. If a reload replaces one that is still running, it gets the one of their two reasons
    /// that comes first in this enum.
    enum class ReloadReason { NewFilter, NewOrder, ManyChanges };

    void StartReload(ReloadReason reason) {
        reloadReason_ = isReloading_ ? std::min(reloadReason_, reason) : reason;
        reloadStop_.request_stop();
        reloadStop_ = std::stop_source();
        isReloading_ = true;
        queuedChanges_.clear();
        Forget(Reload(reloadStop_.get_token()));
    }

    NSVLTableView& GetTableView() const { return const_cast<GridVM*>(this)->Table(); }

    /// Reads the selected records in several calls. Each call skips those that `items` already has and appends up to
    /// `maxCount` others. Returns true if no more are left. Rows that aren't selected may be added or removed between
    /// two calls.
    bool AppendSelectedItems(std::vector<Item>& items, int maxCount) const {
        items.reserve(size_t(SelectedItemCount()));
        int toSkip = int(items.size());
        for (auto [begin, end] : GetTableView().SelectedRanges()) {
            end = std::clamp(ItemCount(), 0, end);
            begin = std::min(begin, end);
            const int skipped = std::min(toSkip, end - begin);
            const int taken = std::min(maxCount, end - begin - skipped);
            const auto first = rows_.begin() + begin + skipped;
            items.insert(items.end(), first, first + taken);
            if (begin + skipped + taken < end)
                return false;
            toSkip -= skipped;
            maxCount -= taken;
        }
        return true;
    }

    Task<> Reload(std::stop_token stop) {
        const AppEvent failureEvent = reloadFailureEvent_;
        const BusyCursor busyCursor;
        std::vector<Item> rows;
        try {
            rows = co_await ReadRows(stop);
        } catch (...) {
            VL::ReportAppEvent(failureEvent, std::current_exception());
            if (!stop.stop_requested()) {
                isReloading_ = false;
                queuedChanges_.clear();
            }
            co_return;
        }
        // Showing a million rows blocks the main thread for a moment. So let it handle other events first, while the
        // thread pool prepares the memory for the rows.
        if (rows.size() > MaxRecordsWithoutYield)
            co_await PreallocateRowMemory(rows.size());
        std::shared_ptr<const State> state;
        NSVLTableView::SelectionState oldSelection, newSelection;
        do {
            if (stop.stop_requested())
                co_return;
            state = stateToRestore_;
            oldSelection = Table().SaveSelection();
            newSelection = {};
            const auto& previousRows = state ? state->rows : rows_;
            GridSelection<T> selection(state ? state->selection : oldSelection, previousRows);
            if (selection.IsEmpty())
                break;
            if (std::max(previousRows.size(), rows.size()) <= MaxRecordsWithoutYield) {
                newSelection = selection.FindIn(rows);
                break;
            }
            newSelection =
                co_await OnPool([selection = std::move(selection), &rows] { return selection.FindIn(rows); });
            // Search again if other rows were selected meanwhile.
        } while (stop.stop_requested() || state != stateToRestore_ || oldSelection != Table().SaveSelection());
        isReloading_ = false;
        const auto oldRows = ReplaceAndReturnOldRows(std::move(rows), newSelection);
        if (std::max(oldRows.size(), state ? state->rows.size() : 0) > MaxRecordsWithoutYield)
            co_await Yield();
    }

    /// Returns the records that pass the filter, sorted. Returns nothing if the reload was stopped.
    Task<std::vector<Item>> ReadRows(std::stop_token stop) {
        const auto cursor = makeCursor_();
        const auto filter = FilterData();
        const auto sorter = CurrentSorter();
        std::deque<Item> records;
        std::optional<std::unordered_set<const T*>> selected;
        const auto staysListed = [&](const T& record) {
            if (reloadReason_ == ReloadReason::NewFilter)
                return false;
            if (!selected) {
                selected.emplace();
                for (const auto& item : SelectedItems())
                    selected->insert(item.get());
            }
            return selected->contains(&record) && CanStayListed(record);
        };
        SortKeys keys;
        TimeSlice timeSlice;
        // Read this many records without a pause, so that a short list is complete at once even if the computer is
        // busy.
        constexpr size_t RecordsBeforeFirstYield = 100;
        for (size_t readCount = 0; Item record = cursor(); ++readCount) {
            if (readCount >= RecordsBeforeFirstYield && timeSlice.IsOver()) {
                co_await timeSlice.YieldAsync();
                if (stop.stop_requested())
                    co_return {};
            }
            if (!PassesFilter(*record, filter)) {
                if (!staysListed(*record))
                    continue;
                itemsListedWhileSelected_.push_back(record);
            }
            keys.Add(sorter.GetSortKey(*record));
            records.push_back(std::move(record));
        }

        const bool isShortList = records.size() <= MaxRecordsWithoutYield;
        // The thread pool can run this function, because it only moves pointers to records and reads none of them. The
        // function also destroys the sort keys, which takes long for a million records.
        auto sort = [records = std::move(records), keys = std::move(keys), ascending = sorter.IsAscending()]() mutable {
            auto unsorted = std::exchange(records, {});
            std::vector<Item> rows;
            rows.reserve(unsorted.size());
            for (const qint32 index : std::exchange(keys, {}).GetSortedIndexes(ascending))
                rows.push_back(std::move(unsorted[index]));
            return rows;
        };
        if (isShortList)
            co_return sort();
        co_return co_await OnPool(std::move(sort));
    }

    Sort CurrentSorter() const { return Sorter(SortAscending() ? +1 : -1, SortProperty()); }

    /// Shows these rows, and returns the old ones. The caller destroys them, which may take long.
    std::vector<Item> ReplaceAndReturnOldRows(std::vector<Item> rows, const NSVLTableView::SelectionState& selection) {
        const QScopedValueRollback programSelects(isProgramSelecting_, true);
        const int scrollPosition = Table().verticalScrollBar()->value();
        const auto state = std::exchange(stateToRestore_, {});
        const auto view = state ? state->view : scrollKeeper_.GetView();
        rows_.swap(rows);
        cachedSelection_.reset();
        Model().Reset();
        Table().RestoreSelection(selection);
        Table().verticalScrollBar()->setValue(scrollPosition);
        // After a new filter or order, the list keeps its scroll position, even if it has more rows now.
        if (state || reloadReason_ == ReloadReason::ManyChanges)
            scrollKeeper_.RestoreView(view);
        else
            scrollKeeper_.SetIsAtTop(view.isAtTop);
        UpdateEmptyText(FilterData().RawText());
        hasNewItemToSelect_ = !itemsToSelect_.empty();
        ApplyQueuedRecordChanges();
        this->Changed();
        this->SelectionChanged();
        return rows;
    }

    void ApplyQueuedRecordChangesSoon() {
        PostToMainThread([this, stop = lifetimeStop_.get_token()] {
            if (stop.stop_requested() || isReloading_ || queuedChanges_.empty())
                return;
            ApplyQueuedRecordChanges();
            this->Changed();
        });
    }

    void ApplyQueuedRecordChanges() {
        const QScopedValueRollback programSelects(isProgramSelecting_, true);
        const auto changes = std::exchange(queuedChanges_, {});
        const auto isReset = [](const Change& change) { return change.action == Change::Reset || !change.item; };
        if (changes.size() > MaxQueuedChanges || std::ranges::any_of(changes, isReset))
            return StartReload(ReloadReason::ManyChanges);
        const auto view = scrollKeeper_.GetView();
        // Each change searches all rows. So for a long list, apply only as many changes as fit into a time slice.
        auto next = changes.begin();
        for (const TimeSlice timeSlice;
             next != changes.end() && (rows_.size() <= MaxRecordsWithoutYield || !timeSlice.IsOver());)
            ApplyRecordChange(*next++);
        scrollKeeper_.RestoreView(view);
        if (next != changes.end()) {
            queuedChanges_.insert(queuedChanges_.begin(), next, changes.end());
            ApplyQueuedRecordChangesSoon();
        }
        // The text of an empty list explains why it is empty. A changed record may have changed the reason: for
        // example, the batch has got its first files, but the filters hide them.
        if (rows_.empty())
            UpdateEmptyText(FilterData().RawText());
        if (std::exchange(hasNewItemToSelect_, false))
            ApplyRequestedSelection();
        if (std::exchange(wasSelectedRowRemoved_, false))
            this->SelectionChanged();
    }

    void ApplyRequestedSelection() {
        const QScopedValueRollback programSelects(isProgramSelecting_, true);
        std::vector<int> rows;
        for (int row = 0; row < ItemCount() && rows.size() < itemsToSelect_.size(); ++row)
            if (std::ranges::binary_search(itemsToSelect_, rows_[row]))
                rows.push_back(row);
        // During a reload, keep `itemsToSelect_`, because the reloaded list selects these records again in their new
        // rows. If it is a single record, this also scrolls to it.
        if (rows.size() == itemsToSelect_.size() && !isReloading_)
            itemsToSelect_.clear();
        if (rows.empty())
            Table().clearSelection();
        else if (rows.size() == 1)
            Table().SelectRow(rows.front());
        else
            Table().SelectRows(rows);
    }

    void ApplyRecordChange(const Change& change) {
        const auto position = std::ranges::find(rows_, change.item);
        const bool isListed = position != rows_.end();
        const bool exists = change.action != Change::Removed;
        const bool passesFilter = exists && PassesFilter(*change.item, FilterData());
        const int row = int(position - rows_.begin());
        const bool isSelectedOrRevealed =
            isListed ? Table().selectionModel()->isRowSelected(row) : change.item == revealedItem_;
        const bool staysListed = exists && !passesFilter && isSelectedOrRevealed && CanStayListed(*change.item);
        if (staysListed)
            itemsListedWhileSelected_.push_back(change.item);
        if (isListed && (passesFilter || staysListed)) {
            Model().NotifyRowChanged(row);
        } else if (isListed) {
            RemoveRow(row);
        } else if (passesFilter || staysListed) {
            InsertItem(change.item);
        }
    }

    bool CanStayListed(const T& record) const { return &record == revealedItem_.get() || StaysWhileSelected(record); }

    /// Removes a row without raising the table's own event for a changed selection. That event comes while the row
    /// still exists, so a listener could select the row again. Instead, ApplyQueuedRecordChanges raises
    /// SelectionChanged later.
    void RemoveRow(int row) {
        const bool wasSelectedOrCurrent =
            Table().selectionModel()->isRowSelected(row) || Table().currentIndex().row() == row;
        {
            const boost::signals2::shared_connection_block blockEvents(onSelection_);
            cachedSelection_.reset();
            Model().BeginRemove(row);
            rows_.erase(rows_.begin() + row);
            Model().EndRemove();
        }
        wasSelectedRowRemoved_ |= wasSelectedOrCurrent;
    }

    void InsertItem(const Item& item) {
        auto position = rows_.end();
        if (!SortProperty().isEmpty()) {
            const auto sorter = CurrentSorter();
            position = std::upper_bound(rows_.begin(), rows_.end(), item,
                                        [&](const Item& a, const Item& b) { return sorter.Compare(*a, *b) < 0; });
        }
        Model().BeginInsert(int(position - rows_.begin()));
        rows_.insert(position, item);
        Model().EndInsert();
        hasNewItemToSelect_ |= std::ranges::binary_search(itemsToSelect_, item);
    }

    Item MoveSelection(int offset) {
        const int row = SelectedItemCount() == 1 ? SelectedIndex() + offset : -1;
        if (!ItemAt(row))
            return {};
        Table().SelectRow(row);
        return ItemAt(row);
    }

    const ViewSectionID section_;
    const FilterCallback filter_;
    std::function<Cursor()> makeCursor_;
    std::vector<Item> rows_;
    ScrollKeeper<T> scrollKeeper_{
        Table(),
        rows_,
        {.countImports = [this] { return ImportCount(); }, .alwaysStaysAtTop = [this] { return StaysAtTop(); }}};
    mutable SharedList<T> cachedSelection_;
    /// Changes of records that the rows don't show yet.
    std::vector<Change> queuedChanges_;
    /// Null unless this list is still to restore the state of an earlier one.
    std::shared_ptr<const State> stateToRestore_;
    bool isReloading_ = false;
    ReloadReason reloadReason_ = ReloadReason::NewFilter;
    /// Records that didn't pass the filter, but stayed in the list because they were selected. When removalTimer_
    /// fires, the list checks them again.
    std::vector<Item> itemsListedWhileSelected_;
    SmartDelay removalTimer_{RemovalDelayMs, [this] {
                                 for (const Item& item : std::exchange(itemsListedWhileSelected_, {}))
                                     QueueChange({Change::Changed, item, {}});
                             }};
    AppEvent reloadFailureEvent_ = AppEvent::MainThreadActionFailed;
    /// True if a selected row was removed since the last SelectionChanged. ApplyQueuedRecordChanges raises this event
    /// only after all changes, since they may also select other records.
    bool wasSelectedRowRemoved_ = false;
    /// The records to select as soon as they are listed. They are sorted by their pointers, for binary searches.
    std::vector<Item> itemsToSelect_;
    bool hasNewItemToSelect_ = false;
    /// The record that was passed to RevealItem. The list shows it even if the filter excludes it. Null as soon as the
    /// user selects another record or changes the filter.
    Item revealedItem_;
    /// True while the program changes the selection, not the user.
    bool isProgramSelecting_ = false;
    std::stop_source reloadStop_{std::nostopstate};
    std::stop_source lifetimeStop_;
    Connection onSelection_;
    Connection onDoubleClick_;
    Connection onCollection_;
};

} // namespace Velmora
