#pragma once

#include "base/Turns.h"
#include "catalogue/FilterData.h"
#include "grids/FastSort.h"
#include "lists/GridBinding.h"
#include "store/PersistableRootCollection.h"
#include "viewmodels/ControlInterfaces.h"

#include <QScrollBar>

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
class GridVM : public GridBinding, public IDataGridVM<T>, public ITableVM<T> {
public:
    using Item = std::shared_ptr<T>;
    using FilterCallback = std::function<Velmora::FilterData()>;
    /// A list may hold records that nobody changes.
    using Sort = FastSort<std::remove_const_t<T>>;

    GridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter, bool allowItemContextMenu = true)
        : GridBinding(table, section, allowItemContextMenu), section_(section), filter_(std::move(filter)) {
        onSelection_ = table.SelectionDidChange.connect([this] {
            if (!silent_)
                this->SelectionChanged();
        });
        onDoubleClick_ = table.DoubleClicked.connect([this](int row) {
            if (const Item item = ItemAt(row))
                DoubleAction(item);
        });
    }

    ~GridVM() override {
        stop_.request_stop();
        alive_.request_stop();
        Detach();
    }

    /// Filters and sorts all records again.
    void UpdateContent() override {
        stop_.request_stop();
        stop_ = std::stop_source();
        reloading_ = true;
        Forget(Reload(stop_.get_token()));
    }

    void LocalizeColumns() override { GridBinding::LocalizeColumns(); }

    ViewSectionID GetViewSectionID() const override { return section_; }

    int ItemCount() const override { return int(rows_.size()); }

    int SelectedItemCount() const override { return Selection().SelectedRowCount(); }

    int SelectedIndex() const override {
        const auto rows = Selection().SelectedRows();
        return rows.empty() ? -1 : rows.front();
    }

    std::vector<Item> SelectedItems() const override {
        std::vector<Item> items;
        for (const int row : Selection().SelectedRows())
            if (const Item item = ItemAt(row))
                items.push_back(item);
        return items;
    }

    Item SelectedItem() const { return ItemAt(SelectedIndex()); }

    /// Selects this record alone. One that was just added is selected as soon as the list has it.
    void SelectItem(const Item& item) {
        const auto place = std::ranges::find(rows_, item);
        if (place != rows_.end())
            Table().SelectRow(int(place - rows_.begin()));
        else
            wanted_ = item;
    }

    void SelectNothing() {
        wanted_ = {};
        Table().clearSelection();
    }

    Item SelectNextItem() override { return MoveSelection(+1); }

    Item SelectPreviousItem() override { return MoveSelection(-1); }

    void SetAllowMultiSelect(bool allow) override { Table().SetAllowsMultipleSelection(allow); }

    /// Whether all records have been read since the last UpdateContent.
    bool IsComplete() const { return !reloading_; }

protected:
    virtual bool PassesFilter(const T& record, const Velmora::FilterData& filter) const = 0;

    /// The order by a column's `Property`, up (+1) or down (-1).
    virtual Sort Sorter(int direction, const QString& property) const = 0;

    virtual void DoubleAction(const Item&) {}

    /// Gives the records that the list may show one by one, in their own order, and nothing at the end.
    using Walk = std::function<Item()>;

    /// Lists this collection and follows it from now on.
    void Start(PersistableRootCollection<T>& collection) {
        onCollection_ = collection.CollectionChanged.connect([this](const auto& change) { Follow(change); });
        Start([&collection] { return collection.Walk(); });
    }

    /// Lists what each new walk gives, and builds the columns.
    void Start(std::function<Walk()> records) {
        records_ = std::move(records);
        Attach();
    }

    using Change = CollectionChange<T>;

    /// Brings the list up to date with a change of its records.
    void Follow(const Change& change) {
        if (reloading_) {
            missed_.push_back(change);
            return;
        }
        coming_.push_back(change);
        if (coming_.size() > 1)
            return;
        PostToMainThread([this, stop = alive_.get_token()] {
            if (!stop.stop_requested())
                ApplyAll();
        });
    }

    Velmora::FilterData FilterData() const { return filter_ ? filter_() : Velmora::FilterData(); }

    int RowCount() const final { return int(rows_.size()); }

    CellValue ValueAt(int row, ColumnID column) const override { return ValueOf(column, *rows_[row]); }

    Item ItemAt(int row) const { return row >= 0 && row < int(rows_.size()) ? rows_[row] : Item(); }

    void SortChanged() final {
        if (!rows_.empty() || reloading_)
            UpdateContent();
    }

private:
    /// Fewer are sorted at once.
    static constexpr size_t FewRecords = 2000;
    /// More changes than these are not worth being looked at one by one.
    static constexpr size_t ManyChanges = 100;

    NSVLTableView& Selection() const { return const_cast<GridVM*>(this)->Table(); }

    /// However a reload ends, changes are followed again afterwards.
    struct Reading {
        GridVM& grid;
        const std::stop_token& stop;

        ~Reading() {
            if (!stop.stop_requested())
                grid.reloading_ = false;
        }
    };

    Task<> Reload(std::stop_token stop) {
        const Reading reading{*this, stop};
        auto rows = co_await ReadRows(stop);
        if (stop.stop_requested())
            co_return;
        // A million records take a turn of their own to be shown, and another one to be let go.
        const bool isLong = rows.size() > FewRecords;
        if (isLong && (co_await Yield(), stop.stop_requested()))
            co_return;
        reloading_ = false;
        const auto old = SetRows(std::move(rows));
        Apply(std::exchange(missed_, {}));
        SelectWanted();
        this->Changed();
        this->SelectionChanged();
        if (old.size() > FewRecords)
            co_await Yield();
    }

    /// What passes the filter, sorted. Nothing once it was told to stop.
    Task<std::vector<Item>> ReadRows(std::stop_token stop) {
        const auto next = records_();
        const auto filter = FilterData();
        const auto sorter = CurrentSorter();
        std::deque<Item> found;
        SortKeys keys;
        Turns turns;
        while (Item record = next()) {
            if (turns.IsOver()) {
                co_await turns.Next();
                if (stop.stop_requested())
                    co_return {};
            }
            if (!PassesFilter(*record, filter))
                continue;
            keys.Add(sorter.KeyOf(*record));
            found.push_back(std::move(record));
        }

        const auto order = co_await Order(std::move(keys), sorter.IsAscending());
        std::vector<Item> rows;
        rows.reserve(order.size());
        for (const qint32 place : order) {
            if (turns.IsOver())
                co_await turns.Next();
            rows.push_back(std::move(found[place]));
        }
        co_return rows;
    }

    static Task<std::vector<qint32>> Order(SortKeys keys, bool ascending) {
        if (keys.Size() <= FewRecords)
            co_return std::move(keys).Order(ascending);
        co_return co_await OnPool(
            [keys = std::move(keys), ascending]() mutable { return std::move(keys).Order(ascending); });
    }

    Sort CurrentSorter() const { return Sorter(SortAscending() ? +1 : -1, SortProperty()); }

    /// Returns the ones before.
    std::vector<Item> SetRows(std::vector<Item> rows) {
        const auto selected = SelectedItems();
        const std::unordered_set<Item> kept(selected.begin(), selected.end());
        const Silence silence(*this);
        const int scrolled = Table().verticalScrollBar()->value();
        rows_.swap(rows);
        Model().Reset();
        std::vector<int> places;
        for (int row = 0; !kept.empty() && row < int(rows_.size()); ++row)
            if (kept.contains(rows_[row]))
                places.push_back(row);
        Table().SelectRows(places);
        Table().verticalScrollBar()->setValue(scrolled);
        return rows;
    }

    void ApplyAll() {
        Apply(std::exchange(coming_, {}));
        if (reloading_)
            return;
        SelectWanted();
        this->Changed();
    }

    void Apply(const std::vector<Change>& changes) {
        const auto isReset = [](const Change& change) { return change.action == Change::Reset || !change.item; };
        if (changes.size() > ManyChanges || reloading_ || std::ranges::any_of(changes, isReset))
            UpdateContent();
        else
            for (const Change& change : changes)
                Apply(change);
    }

    void SelectWanted() {
        const Item item = std::exchange(wanted_, {});
        if (item && std::ranges::find(rows_, item) != rows_.end())
            SelectItem(item);
    }

    void Apply(const Change& change) {
        const auto place = std::ranges::find(rows_, change.item);
        const bool isShown = place != rows_.end();
        const bool belongs = change.action != Change::Removed && PassesFilter(*change.item, FilterData());
        const int row = int(place - rows_.begin());
        if (isShown && belongs) {
            Model().RowChanged(row);
        } else if (isShown) {
            Model().BeginRemove(row);
            rows_.erase(place);
            Model().EndRemove();
        } else if (belongs) {
            Insert(change.item);
        }
    }

    void Insert(const Item& item) {
        auto place = rows_.end();
        if (!SortProperty().isEmpty()) {
            const auto sorter = CurrentSorter();
            place = std::upper_bound(rows_.begin(), rows_.end(), item,
                                     [&](const Item& a, const Item& b) { return sorter.Compare(*a, *b) < 0; });
        }
        Model().BeginInsert(int(place - rows_.begin()));
        rows_.insert(place, item);
        Model().EndInsert();
    }

    Item MoveSelection(int by) {
        const auto selected = Selection().SelectedRows();
        const int row = selected.size() == 1 ? selected.front() + by : -1;
        if (!ItemAt(row))
            return {};
        Table().SelectRow(row);
        return ItemAt(row);
    }

    /// Changes made to the selection meanwhile are the list's own.
    class Silence {
    public:
        explicit Silence(GridVM& grid) : grid_(grid) { ++grid_.silent_; }

        Silence(const Silence&) = delete;
        Silence& operator=(const Silence&) = delete;

        ~Silence() { --grid_.silent_; }

    private:
        GridVM& grid_;
    };

    const ViewSectionID section_;
    const FilterCallback filter_;
    std::function<Walk()> records_;
    std::vector<Item> rows_;
    std::vector<Change> coming_;
    std::vector<Change> missed_;
    Item wanted_;
    bool reloading_ = false;
    int silent_ = 0;
    std::stop_source stop_;
    std::stop_source alive_;
    Connection onSelection_;
    Connection onDoubleClick_;
    Connection onCollection_;
};

} // namespace Velmora
