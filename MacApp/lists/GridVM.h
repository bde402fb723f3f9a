#pragma once

#include "base/TimeSlice.h"
#include "catalogue/FilterData.h"
#include "grids/FastSort.h"
#include "grids/SharedList.h"
#include "lists/GridSelection.h"
#include "lists/GridVMBase.h"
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

/// A list of records: those of a collection that pass the filter, sorted, in a table.
///
/// However many records there are, the main thread is never held for long: it reads them in short turns, and the pool
/// sorts. A short list is there as soon as UpdateContent returns. Whatever changes around it, the selection stays on
/// its records.
///
/// The concrete lists are final, and call Start at the end of their constructors.
template <typename T>
class GridVM : public GridVMBase, public IDataGridVM<T>, public ITableVM<T> {
public:
    using Item = std::shared_ptr<T>;
    using FilterCallback = std::function<Velmora::FilterData()>;
    /// A list may hold records that nobody changes.
    using Sort = FastSort<std::remove_const_t<T>>;

    GridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter, bool allowItemContextMenu = true)
        : GridVMBase(table, section, allowItemContextMenu), section_(section), filter_(std::move(filter)) {
        onSelection_ = table.SelectionDidChange.connect([this] {
            cachedSelection_.reset();
            if (!isProgramSelecting_) {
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

    ~GridVM() override {
        reloadStop_.request_stop();
        lifetimeStop_.request_stop();
        DetachModel();
    }

    /// Filters and sorts all records again, by a filter that may be another one.
    void UpdateContent() override {
        revealedItem_ = {};
        StartReload(ReloadReason::NewFilter);
    }

    /// Lists the records that have come to pass the filter, as far as this holds for them, and draws all anew. The rows
    /// that are there stay.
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

    /// The selected records, read once for all who ask while nothing changes.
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

    /// CachedSelection in turns, unless there are few enough for one. To be stopped when the selection changes.
    Task<SharedList<T>> ReadSelectionAsync(std::stop_token stop) const {
        constexpr int MaxRowsPerTimeSlice = 60'000;
        if (IsOutdated())
            co_return CachedSelection();
        // To select so many pieces has just taken the time of a turn.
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

    /// Selects these records alone. Those that the list lacks are selected as soon as they are there, unless the user
    /// has chosen others by then.
    void SelectItems(std::vector<Item> items) {
        itemsToSelect_ = std::move(items);
        std::ranges::sort(itemsToSelect_);
        SelectPendingItems();
    }

    /// What was selected is becoming these records, of which some are there already. The others join them as they come,
    /// without a moment in which none is selected: somebody may be typing.
    void TransferSelectionTo(std::vector<Item> items) {
        std::ranges::sort(items);
        itemsToSelect_ = std::move(items);
    }

    void SelectItem(const Item& item) { SelectItems(item ? std::vector{item} : std::vector<Item>()); }

    void SelectNothing() { SelectItem({}); }

    /// Selects this record alone. If the filter hides it, it is listed all the same until the selection moves on.
    void RevealItem(const Item& item) {
        revealedItem_ = item;
        SelectItem(item);
        if (!itemsToSelect_.empty())
            QueueChange({Change::Changed, item, {}});
    }

    /// For listeners of SelectionChanged: false when a search, a reload or SelectItem has changed it.
    bool WasSelectedByUser() const { return !isProgramSelecting_; }

    /// What a failed reload is reported as. The list keeps its rows then.
    void SetReloadFailureEvent(AppEvent event) { reloadFailureEvent_ = event; }

    Item SelectNextItem() override { return MoveSelection(+1); }

    Item SelectPreviousItem() override { return MoveSelection(-1); }

    void SetAllowMultiSelect(bool allow) override { Table().SetAllowsMultipleSelection(allow); }

    /// Whether all records have been read since the last UpdateContent.
    bool IsComplete() const { return !isReloading_; }

    /// Whether the rows are still those of another filter. The user can't mean them, so none counts as selected.
    bool IsOutdated() const { return isReloading_ && reloadReason_ == ReloadReason::NewFilter; }

protected:
    using Change = CollectionChange<T>;

    virtual bool PassesFilter(const T& record, const Velmora::FilterData& filter) const = 0;

    /// Whether a selected record stays in the list when a change takes it out of the filter. It does until the
    /// selection has moved on: the user may be in the middle of editing it, and wants to step from it to the next one.
    virtual bool StaysWhileSelected(const T&) const { return false; }

    /// The order by a column's `Property`, up (+1) or down (-1).
    virtual Sort Sorter(int direction, const QString& property) const = 0;

    virtual void DoubleAction(const Item&) {}

    /// True if a list that is scrolled to its top stays there when rows come, even if that moves the row under the
    /// mouse.
    virtual bool StaysAtTop() const { return false; }

    /// Gives the records that the list may show one by one, in their own order, and nothing at the end.
    using Cursor = std::function<Item()>;

    /// Lists this collection and follows it from now on.
    void SetRecordSource(PersistableRootCollection<T>& collection) {
        onCollection_ = collection.CollectionChanged.connect([this](const auto& change) { QueueChange(change); });
        SetRecordSource([&collection] { return collection.MakeCursor(); });
    }

    /// Lists what each new walk gives, and builds the columns.
    void SetRecordSource(std::function<Cursor()> makeCursor) {
        makeCursor_ = std::move(makeCursor);
        AttachModel();
    }

    /// Brings the list up to date with a change of its records.
    void QueueChange(const Change& change) {
        // After that many, all is read again.
        if (queuedChanges_.size() > MaxQueuedChanges)
            return;
        queuedChanges_.push_back(change);
        if (!isReloading_ && queuedChanges_.size() == 1)
            ApplyChangesSoon();
    }

    Velmora::FilterData FilterData() const { return filter_ ? filter_() : Velmora::FilterData(); }

    int RowCount() const final { return int(rows_.size()); }

    CellValue ValueAt(int row, ColumnID column) const override { return GetCellValue(column, *rows_[row]); }

    Item ItemAt(int row) const { return row >= 0 && row < int(rows_.size()) ? rows_[row] : Item(); }

    void OnSortChanged() final {
        // Not before the first reload.
        if (reloadStop_.stop_possible())
            StartReload(ReloadReason::NewOrder);
    }

private:
    /// Fewer are sorted at once.
    static constexpr size_t MaxRecordsWithoutYield = 2000;
    /// More changes than these are not worth being looked at one by one.
    static constexpr size_t MaxQueuedChanges = 100;
    /// Rows that left at once would move others under a mouse that is still pressed, and select them too.
    static constexpr qint64 RemovalDelayMs = 500;

    /// Why all records are read again. What comes first includes the others.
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

    /// Adds the next of the selected records, and tells whether that was all. Other rows may come and go in between.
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
        // It also ends this turn: to show a million rows, and to let go of the old ones below, takes one each.
        if (rows.size() > MaxRecordsWithoutYield)
            co_await PreallocateRowMemory(rows.size());
        NSVLTableView::SelectionState oldSelection, newSelection;
        do {
            if (stop.stop_requested())
                co_return;
            oldSelection = Table().SaveSelection();
            GridSelection<T> selection(oldSelection, rows_);
            if (selection.IsEmpty())
                break;
            if (std::max(rows_.size(), rows.size()) <= MaxRecordsWithoutYield) {
                newSelection = selection.FindIn(rows);
                break;
            }
            newSelection =
                co_await OnPool([selection = std::move(selection), &rows] { return selection.FindIn(rows); });
            // The user may have selected something else meanwhile.
        } while (stop.stop_requested() || oldSelection != Table().SaveSelection());
        isReloading_ = false;
        const auto oldRows = ReplaceRows(std::move(rows), newSelection);
        if (oldRows.size() > MaxRecordsWithoutYield)
            co_await Yield();
    }

    /// What passes the filter, sorted. Nothing once it was told to stop.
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
        // A short list is there at once, however busy the machine is.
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
        // It moves pointers and touches no record. Letting go of a million keys is left to the pool too.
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

    /// Returns the ones before.
    std::vector<Item> ReplaceRows(std::vector<Item> rows, const NSVLTableView::SelectionState& selection) {
        const QScopedValueRollback programSelects(isProgramSelecting_, true);
        const int scrollPosition = Table().verticalScrollBar()->value();
        const auto anchors = reloadReason_ == ReloadReason::ManyChanges ? GetScrollAnchors() : ScrollAnchors();
        rows_.swap(rows);
        cachedSelection_.reset();
        Model().Reset();
        Table().RestoreSelection(selection);
        Table().verticalScrollBar()->setValue(scrollPosition);
        RestoreScrollPosition(anchors);
        UpdateEmptyText(FilterData().RawText());
        hasNewItemToSelect_ = !itemsToSelect_.empty();
        ApplyChanges();
        this->Changed();
        this->SelectionChanged();
        return rows;
    }

    void ApplyChangesSoon() {
        PostToMainThread([this, stop = lifetimeStop_.get_token()] {
            if (stop.stop_requested() || isReloading_ || queuedChanges_.empty())
                return;
            ApplyChanges();
            this->Changed();
        });
    }

    void ApplyChanges() {
        const QScopedValueRollback programSelects(isProgramSelecting_, true);
        const auto changes = std::exchange(queuedChanges_, {});
        const auto isReset = [](const Change& change) { return change.action == Change::Reset || !change.item; };
        if (changes.size() > MaxQueuedChanges || std::ranges::any_of(changes, isReset))
            return StartReload(ReloadReason::ManyChanges);
        const auto anchors = GetScrollAnchors();
        // Each of them goes through all rows, so a long list takes them in turns.
        auto next = changes.begin();
        for (const TimeSlice timeSlice;
             next != changes.end() && (rows_.size() <= MaxRecordsWithoutYield || !timeSlice.IsOver());)
            ApplyChange(*next++);
        RestoreScrollPosition(anchors);
        if (next != changes.end()) {
            queuedChanges_.insert(queuedChanges_.begin(), next, changes.end());
            ApplyChangesSoon();
        }
        // A batch that just got its first files is no longer empty, even if the filters hide them.
        if (rows_.empty())
            UpdateEmptyText(FilterData().RawText());
        if (std::exchange(hasNewItemToSelect_, false))
            SelectPendingItems();
        if (std::exchange(wasSelectedRowRemoved_, false))
            this->SelectionChanged();
    }

    /// Records in view, and how far from its top.
    using ScrollAnchors = std::vector<std::pair<Item, int>>;

    /// Where the user is looking. While others come and go, the first of these that is still there stays where it is.
    ScrollAnchors GetScrollAnchors() {
        ScrollAnchors anchors;
        const bool isAtTop = Table().verticalScrollBar()->value() == 0;
        if (isAtTop && StaysAtTop())
            return anchors;
        const auto add = [&](int row) {
            if (const Item item = ItemAt(row))
                anchors.emplace_back(item, Table().rowViewportPosition(row));
        };
        add(Table().HoveredRow());
        const int topRow = Table().rowAt(0), bottomRow = Table().rowAt(Table().viewport()->height() - 1);
        const auto& ranges = GetTableView().SelectedRanges();
        const auto selectedInView = std::ranges::find_if(ranges, [&](const auto& range) { return range.end > topRow; });
        if (selectedInView != ranges.end() && (bottomRow < 0 || selectedInView->begin <= bottomRow))
            add(std::max(selectedInView->begin, topRow));
        // Who is at the very top wants to see what comes there.
        if (!isAtTop)
            add(topRow);
        return anchors;
    }

    void RestoreScrollPosition(const ScrollAnchors& anchors) {
        for (const auto& [item, top] : anchors)
            if (const auto found = std::ranges::find(rows_, item); found != rows_.end())
                return Table().ScrollRowTo(int(found - rows_.begin()), top);
    }

    void SelectPendingItems() {
        const QScopedValueRollback programSelects(isProgramSelecting_, true);
        std::vector<int> rows;
        for (int row = 0; row < ItemCount() && rows.size() < itemsToSelect_.size(); ++row)
            if (std::ranges::binary_search(itemsToSelect_, rows_[row]))
                rows.push_back(row);
        // Among the rows that are coming they will stand elsewhere.
        if (rows.size() == itemsToSelect_.size() && !isReloading_)
            itemsToSelect_.clear();
        if (rows.empty())
            Table().clearSelection();
        else if (rows.size() == 1)
            Table().SelectRow(rows.front());
        else
            Table().SelectRows(rows);
    }

    void ApplyChange(const Change& change) {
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

    /// The table tells of its selection while the row is still there, where a listener could select it again.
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
    mutable SharedList<T> cachedSelection_;
    /// What happened to the records, and the rows don't show yet.
    std::vector<Change> queuedChanges_;
    bool isReloading_ = false;
    ReloadReason reloadReason_ = ReloadReason::NewFilter;
    /// Records that may be listed only because they are or were selected.
    std::vector<Item> itemsListedWhileSelected_;
    SmartDelay removalTimer_{RemovalDelayMs, [this] {
                                 for (const Item& item : std::exchange(itemsListedWhileSelected_, {}))
                                     QueueChange({Change::Changed, item, {}});
                             }};
    AppEvent reloadFailureEvent_ = AppEvent::MainThreadActionFailed;
    /// To be told once all changes are shown: something else may be selected by then.
    bool wasSelectedRowRemoved_ = false;
    /// To be selected once they are listed.
    std::vector<Item> itemsToSelect_;
    bool hasNewItemToSelect_ = false;
    /// Somebody asked for this very record, whatever the filter.
    Item revealedItem_;
    /// Whatever changes the selection just now is not the user.
    bool isProgramSelecting_ = false;
    std::stop_source reloadStop_{std::nostopstate};
    std::stop_source lifetimeStop_;
    Connection onSelection_;
    Connection onDoubleClick_;
    Connection onCollection_;
};

} // namespace Velmora
