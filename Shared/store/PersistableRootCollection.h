#pragma once

#include "base/Clock.h"
#include "store/CollectionFile.h"

#include <QHash>
#include <QUuid>

#include <atomic>

namespace Velmora {

/// The base of the classes for records, such as `class Asset : public Record<AssetFields>`. The object stays the same
/// as long as the record exists. But its value, the struct with the fields, is immutable, and each change replaces it.
///
/// A collection finds the record by its key. This is the result of `Key()` in the fields, or else their `ID`. The key
/// must never change.
template <Persistable F>
class Record {
public:
    using Fields = F;

    Record() : Record(std::make_shared<F>()) {}

    explicit Record(std::shared_ptr<const F> fields) : fields_(std::move(fields)) {}

    /// A copy belongs to no collection. To edit a stored record, change a copy and then store the copy.
    Record(const Record& other) : fields_(other.fields_) {}

    Record& operator=(const Record&) = delete;

    static const auto& GetKey(const F& fields) {
        if constexpr (requires { fields.Key(); })
            return fields.Key();
        else
            return fields.ID;
    }

    const F& Data() const { return *fields_; }

    /// Returns the immutable value. Use it to pass the record to a pool thread, or to compare it with a later value.
    const std::shared_ptr<const F>& SharedData() const { return fields_; }

    /// True while this object is in a collection. A copy of the object isn't.
    bool IsStored() const { return table_ != nullptr; }

    /// Changes some fields: `asset.Change([&](AssetFields& f) { f.Title = title; });`
    template <typename Edit>
    void Change(Edit edit) {
        // If nobody else uses the value, change it in place. So setting many fields of a copy, one after the other,
        // copies the value only once.
        if (fields_.use_count() == 1) {
            // A pool thread may have read the value just before it released its pointer. Make sure that the change
            // below comes after that.
            std::atomic_thread_fence(std::memory_order_acquire);
            edit(const_cast<F&>(*fields_));
            return;
        }
        auto next = std::make_shared<F>(*fields_);
        edit(*next);
        Replace(std::move(next));
    }

    /// Replaces the value. Fields that only a newer version of the program knows (UnreadTail) are copied from the old
    /// value.
    void Replace(std::shared_ptr<const F> next) {
        if (!fields_->UnreadTail->isEmpty() && next->UnreadTail->isEmpty()) {
            auto whole = std::make_shared<F>(*next);
            whole->UnreadTail = fields_->UnreadTail;
            next = std::move(whole);
        }
        fields_ = std::move(next);
        if (table_)
            table_->Set(slot_, fields_);
    }

    /// Replaces the value with that of an edited copy. Returns false if both values are equal.
    bool SwapIfDifferent(const Record& other) {
        if (fields_ == other.fields_ || *fields_ == *other.fields_)
            return false;
        Replace(other.fields_);
        return true;
    }

private:
    template <typename T>
    friend class PersistableRootCollection;

    std::shared_ptr<const F> fields_;
    RecordTable<F>* table_ = nullptr;
    qint32 slot_ = -1;
};

/// A change of a collection, for the listeners of its events.
template <typename T>
struct CollectionChange {
    enum Action { Added, Changed, Removed, Reset };

    Action action = Reset;
    /// The record that was added, changed or removed. Null for a reset, which may have changed all records.
    std::shared_ptr<T> item = {};
    /// Identifies the code that has made the change, if it has passed an ID. A listener that changes records itself can
    /// recognize its own changes by this ID, and ignore them.
    std::optional<QUuid> guid = {};
};

/// All records of one kind, such as all assets, in a file of their own. Each record has a unique key, mostly a Guid.
///
/// Each collection adds its own functions to find, store and remove records, such as AddOrUpdate. These functions call
/// AddOrUpdateWithoutEvent, Put or Take, and then one of the Notify functions, which raise the events.
///
/// A loop (`for (const auto& asset : assets)`) gets the records in the order in which they were added, but a new record
/// takes the place of a removed one. Don't add or remove records in such a loop. Loop over AsList() instead.
template <typename T>
class PersistableRootCollection : public PersistableRootObject {
public:
    using Item = std::shared_ptr<T>;
    using Fields = typename T::Fields;
    using Key = std::remove_cvref_t<decltype(T::GetKey(std::declval<const Fields&>()))>;
    using Change = CollectionChange<T>;

    /// Raised at once for each change.
    Event<const Change&> CollectionChangedUnthrottled;

    /// Also raised for each change, but later: after a pause of 100 ms without changes, or at the latest after 1.5 s.
    /// Windows listen to this event, so that they don't update themselves again and again during a series of changes.
    Event<const Change&> CollectionChanged;

    PersistableRootCollection()
        : contents_(std::make_unique<CollectionContents>()), throttleTimer_([this] { RaiseWaitingChanges(); }) {}

    qsizetype Count() const { return contents_->slotsByKey.size(); }

    std::vector<Item> AsList() const {
        std::vector<Item> items;
        items.reserve(Count());
        for (const Item& item : *this)
            items.push_back(item);
        return items;
    }

    /// Returns the record with this key, or null.
    Item operator[](const Key& key) const {
        const auto slot = contents_->slotsByKey.constFind(key);
        return slot == contents_->slotsByKey.cend() ? Item() : contents_->GetRecord(*slot);
    }

    bool ContainsKey(const Key& key) const { return contents_->slotsByKey.contains(key); }

    /// Returns the values of all records. Copy the table to use it on another thread.
    const RecordTable<Fields>& Values() const { return contents_->table; }

    class Iterator;

    Iterator begin() const { return {contents_.get(), 0}; }

    Iterator end() const { return {contents_.get(), contents_->table.SlotCount()}; }

    /// Returns a function that returns the next record at each call, and null at the end. Unlike an iterator, it stays
    /// valid while records are added and removed. So work that is done in time slices reaches all records that aren't
    /// removed meanwhile.
    std::function<Item()> MakeCursor() const {
        return [this, slot = qsizetype(0)]() mutable -> Item {
            const auto& table = contents_->table;
            while (slot < table.SlotCount() && !table[slot])
                ++slot;
            return slot < table.SlotCount() ? contents_->GetRecord(qint32(slot++)) : Item();
        };
    }

    void NotifyReset(bool dirty) { Notify({}, dirty); }

    void NotifyItemAdded(const Item& item, bool dirty, std::optional<QUuid> guid = {}) {
        Notify({Change::Added, item, guid}, dirty);
    }

    void NotifyItemChanged(const Item& item, bool dirty, std::optional<QUuid> guid = {}) {
        Notify({Change::Changed, item, guid}, dirty);
    }

    void NotifyItemRemoved(const Item& item, bool dirty) { Notify({Change::Removed, item, {}}, dirty); }

    virtual void Clear() {
        contents_ = std::make_unique<CollectionContents>();
        NotifyReset(true);
    }

protected:
    /// Stores a record. It replaces a record with the same key. Raises no event.
    void Put(const Item& item) { contents_->Put(item); }

    /// Stores a new record from its fields alone. Its object (T) is created when somebody first asks for the record,
    /// which saves time and memory if nobody does.
    void Put(std::shared_ptr<const Fields> value) { contents_->Put(std::move(value)); }

    /// Makes space for more records in the index. Call this before adding very many records. Otherwise, the growth of
    /// the index would block the main thread noticeably.
    Task<> ReserveAsync(qsizetype additional) {
        auto index = contents_->slotsByKey;
        const qsizetype needed = index.size() + additional;
        if (index.capacity() >= needed)
            co_return;
        auto larger = co_await OnPool([index, needed] {
            auto copy = index;
            copy.reserve(needed);
            return copy;
        });
        if (contents_->slotsByKey.isSharedWith(index))
            contents_->slotsByKey.swap(larger);
        larger.clear();
        // Freeing a million entries takes time, too, so do it on the pool.
        co_await OnPool([old = std::move(index)]() mutable { old.clear(); });
    }

    enum class AddOrUpdateResult { Added, Changed, Unchanged };

    /// Stores a new record, or copies the values of an edited copy to the stored record. Afterwards, `item` is the
    /// stored record. Raises no event.
    AddOrUpdateResult AddOrUpdateWithoutEvent(Item& item) {
        const Item stored = (*this)[T::GetKey(item->Data())];
        if (!stored) {
            Put(item);
            return AddOrUpdateResult::Added;
        }
        const bool changed = stored->SwapIfDifferent(*item);
        item = stored;
        return changed ? AddOrUpdateResult::Changed : AddOrUpdateResult::Unchanged;
    }

    /// Removes a record and returns it, or returns null if there is none. Raises no event.
    Item Take(const Key& key) { return contents_->Take(key); }

    std::function<QByteArray()> MakeEncoder() const override {
        return [id = FileFormat(), table = contents_->table, writer = writer_] { return writer->Write(id, table); };
    }

    std::function<ApplyFunction(BinaryReader&)> MakeParser() override;

private:
    /// The values of the records, and what is needed to find them. While a file is being loaded, a pool thread fills a
    /// new object. Then the main thread replaces the old object with it.
    struct CollectionContents {
        RecordTable<Fields> table;
        QHash<Key, qint32> slotsByKey;
        /// The slots of removed records. New records reuse them.
        std::vector<qint32> freeSlots;
        /// The records as objects of the class T, by slot. `table` has the values of all records, but these objects are
        /// only created when they are needed. That is done for a whole group at once, which is much faster if the whole
        /// list is needed.
        static constexpr qint32 RecordsPerGroup = 64;
        std::vector<std::unique_ptr<std::array<Item, RecordsPerGroup>>> recordGroups;

        CollectionContents() = default;
        Q_DISABLE_COPY_MOVE(CollectionContents)

        ~CollectionContents() {
            for (const auto& group : recordGroups)
                if (group)
                    for (const Item& item : *group)
                        if (item)
                            item->table_ = nullptr;
        }

        /// Returns the record in a slot. The slot must not be free.
        const Item& GetRecord(qint32 slot) {
            const Item& item = GetRecordPointer(slot);
            if (!item)
                CreateRecordObjectsNearSlot(slot);
            return item;
        }

        void Put(const Item& item) {
            const qint32 slot = Put(item->fields_);
            Item& entry = GetRecordPointer(slot);
            if (entry)
                entry->table_ = nullptr;
            entry = item;
            SetSlotOfRecord(item, slot);
        }

        qint32 Put(std::shared_ptr<const Fields> value) {
            const Key& key = T::GetKey(*value);
            qint32 slot = slotsByKey.value(key, -1);
            if (slot < 0 && !freeSlots.empty()) {
                slot = freeSlots.back();
                freeSlots.pop_back();
            } else if (slot < 0) {
                slot = qint32(table.Append(nullptr));
            }
            slotsByKey.insert(key, slot);
            table.Set(slot, std::move(value));
            return slot;
        }

        Item Take(const Key& key) {
            const qint32 slot = slotsByKey.value(key, -1);
            if (slot < 0)
                return {};
            const Item item = GetRecord(slot);
            GetRecordPointer(slot) = nullptr;
            item->table_ = nullptr;
            slotsByKey.remove(key);
            freeSlots.push_back(slot);
            table.Set(slot, nullptr);
            return item;
        }

    private:
        Item& GetRecordPointer(qint32 slot) {
            if (qint32(recordGroups.size()) <= slot / RecordsPerGroup)
                recordGroups.resize(size_t(table.SlotCount() / RecordsPerGroup + 1));
            auto& group = recordGroups[slot / RecordsPerGroup];
            if (!group)
                group = std::make_unique<std::array<Item, RecordsPerGroup>>();
            return (*group)[slot % RecordsPerGroup];
        }

        void CreateRecordObjectsNearSlot(qint32 slot) {
            const qint32 first = slot / RecordsPerGroup * RecordsPerGroup;
            const qint32 last = std::min(first + RecordsPerGroup, qint32(table.SlotCount()));
            const auto records = std::make_shared<std::vector<T>>();
            records->reserve(RecordsPerGroup);
            for (qint32 i = first; i < last; ++i)
                if (Item& item = GetRecordPointer(i); table[i] && !item)
                    SetSlotOfRecord(item = Item(records, &records->emplace_back(table[i])), i);
        }

        void SetSlotOfRecord(const Item& item, qint32 slot) {
            item->table_ = &table;
            item->slot_ = slot;
        }
    };

    void Notify(Change change, bool dirty) {
        if (dirty)
            NotifyChanged();
        CollectionChangedUnthrottled(change);
        constexpr qint64 Pause = 100;
        constexpr qint64 MaxWait = 1500;
        const qint64 now = Clock::Current().MonotonicMs();
        if (waitingChanges_.empty())
            waitingSince_ = now;
        waitingChanges_.push_back(std::move(change));
        if (!throttleTimer_.IsActive() || now - waitingSince_ <= MaxWait - Pause)
            throttleTimer_.Start(Pause);
    }

    void RaiseWaitingChanges() {
        // Raise only a part of the events at once. Those of a hundred thousand records would block the main thread.
        constexpr size_t MaxChangesAtOnce = 2000;
        const auto last = waitingChanges_.begin() + std::ptrdiff_t(std::min(MaxChangesAtOnce, waitingChanges_.size()));
        const std::vector<Change> changes(std::make_move_iterator(waitingChanges_.begin()),
                                          std::make_move_iterator(last));
        waitingChanges_.erase(waitingChanges_.begin(), last);
        if (!waitingChanges_.empty())
            throttleTimer_.Start(1);
        for (const Change& change : changes)
            CollectionChanged(change);
    }

    std::unique_ptr<CollectionContents> contents_;
    std::shared_ptr<CollectionWriter<Fields>> writer_ = std::make_shared<CollectionWriter<Fields>>();
    std::deque<Change> waitingChanges_;
    /// When the first of the waiting changes came, in milliseconds of Clock::MonotonicMs.
    qint64 waitingSince_ = 0;
    Timer throttleTimer_;
};

template <typename T>
class PersistableRootCollection<T>::Iterator {
public:
    using value_type = Item;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;

    Iterator(CollectionContents* contents, qsizetype slot) : contents_(contents), slot_(slot) {
        MoveIteratorPastFreeSlots();
    }

    const Item& operator*() const { return contents_->GetRecord(qint32(slot_)); }

    Iterator& operator++() {
        ++slot_;
        MoveIteratorPastFreeSlots();
        return *this;
    }

    Iterator operator++(int) {
        const auto before = *this;
        ++*this;
        return before;
    }

    bool operator==(const Iterator& other) const { return slot_ == other.slot_; }

private:
    void MoveIteratorPastFreeSlots() {
        while (slot_ < contents_->table.SlotCount() && !contents_->table[slot_])
            ++slot_;
    }

    CollectionContents* contents_ = nullptr;
    qsizetype slot_ = 0;
};

template <typename T>
auto PersistableRootCollection<T>::MakeParser() -> std::function<ApplyFunction(BinaryReader&)> {
    return [this](BinaryReader& from) -> ApplyFunction {
        if (from.ReadInt32() != -1)
            throw RecordException(QStringLiteral("Not a list of records"));
        auto loaded = std::make_shared<std::unique_ptr<CollectionContents>>(std::make_unique<CollectionContents>());
        CollectionContents& contents = **loaded;
        HeapGrowth heap;
        UnpersistInParallel<Fields>(
            from, [&](qint32 count) { contents.slotsByKey.reserve(count); },
            [&](std::shared_ptr<const Fields> value) {
                heap.TrackAllocation(&contents.table[contents.Put(std::move(value))]);
            });
        // A newer version of the program may have written more bytes after the last record. In any other file, such
        // bytes are records that weren't read, because the number of records or the length of one is damaged.
        if (from.BytesLeft() > 0 && from.MinorVersion() <= PersistID::CurrentMinor)
            throw RecordException(QStringLiteral("%1 bytes too many").arg(from.BytesLeft()));
        return [this, loaded] { contents_ = std::move(*loaded); };
    };
}

} // namespace Velmora
