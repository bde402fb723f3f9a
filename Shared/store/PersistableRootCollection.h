#pragma once

#include "base/Clock.h"
#include "store/CollectionFile.h"

#include <QHash>
#include <QUuid>

#include <atomic>

namespace Velmora {

/// A record as the program works with it: one object for as long as the record lives, around an immutable value that
/// each change replaces. Derive the record's class from it: `class Asset : public Record<AssetFields>`.
///
/// The collection keeps it by its `ID`, or by what a `Key()` of its fields returns. It must never change.
template <Persistable F>
class Record {
public:
    using Fields = F;

    Record() : Record(std::make_shared<F>()) {}

    explicit Record(std::shared_ptr<const F> fields) : fields_(std::move(fields)) {}

    /// A copy belongs to no collection: change it as you like, then store it.
    Record(const Record& other) : fields_(other.fields_) {}

    Record& operator=(const Record&) = delete;

    static const auto& GetKey(const F& fields) {
        if constexpr (requires { fields.Key(); })
            return fields.Key();
        else
            return fields.ID;
    }

    const F& Data() const { return *fields_; }

    /// The value itself, to hand to the pool or to compare with later.
    const std::shared_ptr<const F>& SharedData() const { return fields_; }

    /// Whether a collection holds this very object.
    bool IsStored() const { return table_ != nullptr; }

    /// Changes a few fields: `asset.Change([&](AssetFields& f) { f.Title = title; });`
    template <typename Edit>
    void Change(Edit edit) {
        // A value that nobody else holds is changed in place, so that a copy can be edited field by field at no cost.
        if (fields_.use_count() == 1) {
            // The one who just let go of it may have been a pool thread.
            std::atomic_thread_fence(std::memory_order_acquire);
            edit(const_cast<F&>(*fields_));
            return;
        }
        auto next = std::make_shared<F>(*fields_);
        edit(*next);
        Replace(std::move(next));
    }

    /// Takes over another value. What newer versions of the program stored with this one is kept.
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

    /// Takes over the values of an edited copy, and tells whether they differ.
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

/// What happened to a collection.
template <typename T>
struct CollectionChange {
    enum Action { Added, Changed, Removed, Reset };

    Action action = Reset;
    /// The record that it happened to. None for a reset.
    std::shared_ptr<T> item = {};
    /// Passed through from whoever announced the change, for listeners that know it.
    std::optional<QUuid> guid = {};
};

/// All records of one kind, by their key (mostly a Guid), in a file of their own.
///
/// A concrete collection adds its own lookups and its AddOrUpdate and Remove, which store records with Put and Take
/// and then announce the change. Walking it (`for (const auto& asset : assets)`) goes over the records in the order of
/// their coming; don't add or remove while walking: take AsList() for that.
template <typename T>
class PersistableRootCollection : public PersistableRootObject {
public:
    using Item = std::shared_ptr<T>;
    using Fields = typename T::Fields;
    using Key = std::remove_cvref_t<decltype(T::GetKey(std::declval<const Fields&>()))>;
    using Change = CollectionChange<T>;

    /// Raised for each change as it happens.
    Event<const Change&> CollectionChangedUnthrottled;

    /// Raised once for each change too, but only when none has come for 100 ms, or the first has waited for 1.5 s.
    /// Windows listen to this one.
    Event<const Change&> CollectionChanged;

    PersistableRootCollection()
        : contents_(std::make_unique<Contents>()), throttleTimer_([this] { RaiseWaitingChanges(); }) {}

    qsizetype Count() const { return contents_->slotsByKey.size(); }

    std::vector<Item> AsList() const {
        std::vector<Item> items;
        items.reserve(Count());
        for (const Item& item : *this)
            items.push_back(item);
        return items;
    }

    /// The record with this key, or none.
    Item operator[](const Key& key) const {
        const auto slot = contents_->slotsByKey.constFind(key);
        return slot == contents_->slotsByKey.cend() ? Item() : contents_->GetRecord(*slot);
    }

    bool ContainsKey(const Key& key) const { return contents_->slotsByKey.contains(key); }

    /// The values of all records as they are now, for work on the pool.
    const RecordTable<Fields>& Values() const { return contents_->table; }

    class Iterator;

    Iterator begin() const { return {contents_.get(), 0}; }

    Iterator end() const { return {contents_.get(), contents_->table.SlotCount()}; }

    /// Gives the records one by one, and nothing at the end. Unlike an iterator it may be kept while records come and
    /// go: work that is done in turns gets all those that stay.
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
        contents_ = std::make_unique<Contents>();
        NotifyReset(true);
    }

protected:
    /// Stores a record under its key, in place of one that has it already. Announces nothing.
    void Put(const Item& item) { contents_->Put(item); }

    /// Put for a new record of which there is only its value yet.
    void Put(std::shared_ptr<const Fields> value) { contents_->Put(std::move(value)); }

    /// Call it before a great many records come: else the main thread is held when the index outgrows its room.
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
        // To let go of a million entries takes its time too.
        co_await OnPool([old = std::move(index)]() mutable { old.clear(); });
    }

    enum class MergeResult { Added, Changed, Unchanged };

    /// Stores a new record, or gives the stored one the values of this edited copy. `item` becomes the stored record.
    /// Announces nothing.
    MergeResult Merge(Item& item) {
        const Item stored = (*this)[T::GetKey(item->Data())];
        if (!stored) {
            Put(item);
            return MergeResult::Added;
        }
        const bool changed = stored->SwapIfDifferent(*item);
        item = stored;
        return changed ? MergeResult::Changed : MergeResult::Unchanged;
    }

    /// Takes a record out and returns it. Announces nothing.
    Item Take(const Key& key) { return contents_->Take(key); }

    std::function<QByteArray()> MakeEncoder() const override {
        return [id = FileFormat(), table = contents_->table, writer = writer_] { return writer->Write(id, table); };
    }

    std::function<ApplyFunction(BinaryReader&)> MakeParser() override;

private:
    /// The records' values and where to find them. The pool makes it while loading; the main thread takes it over.
    struct Contents {
        RecordTable<Fields> table;
        QHash<Key, qint32> slotsByKey;
        std::vector<qint32> freeSlots;
        /// By slot, made when they are first asked for: most of a million records never are. Neighbours are made
        /// together, which takes a fraction of the time, should the whole list be asked for.
        static constexpr qint32 RecordsPerGroup = 64;
        std::vector<std::unique_ptr<std::array<Item, RecordsPerGroup>>> recordGroups;

        Contents() = default;
        Q_DISABLE_COPY_MOVE(Contents)

        ~Contents() {
            for (const auto& group : recordGroups)
                if (group)
                    for (const Item& item : *group)
                        if (item)
                            item->table_ = nullptr;
        }

        /// The record in a slot that isn't free.
        const Item& GetRecord(qint32 slot) {
            const Item& item = GetEntry(slot);
            if (!item)
                CreateRecordGroup(slot);
            return item;
        }

        void Put(const Item& item) {
            const qint32 slot = Put(item->fields_);
            Item& entry = GetEntry(slot);
            if (entry)
                entry->table_ = nullptr;
            entry = item;
            AttachRecord(item, slot);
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
            GetEntry(slot) = nullptr;
            item->table_ = nullptr;
            slotsByKey.remove(key);
            freeSlots.push_back(slot);
            table.Set(slot, nullptr);
            return item;
        }

    private:
        Item& GetEntry(qint32 slot) {
            if (qint32(recordGroups.size()) <= slot / RecordsPerGroup)
                recordGroups.resize(size_t(table.SlotCount() / RecordsPerGroup + 1));
            auto& group = recordGroups[slot / RecordsPerGroup];
            if (!group)
                group = std::make_unique<std::array<Item, RecordsPerGroup>>();
            return (*group)[slot % RecordsPerGroup];
        }

        void CreateRecordGroup(qint32 slot) {
            const qint32 first = slot / RecordsPerGroup * RecordsPerGroup;
            const qint32 last = std::min(first + RecordsPerGroup, qint32(table.SlotCount()));
            const auto records = std::make_shared<std::vector<T>>();
            records->reserve(RecordsPerGroup);
            for (qint32 i = first; i < last; ++i)
                if (Item& item = GetEntry(i); table[i] && !item)
                    AttachRecord(item = Item(records, &records->emplace_back(table[i])), i);
        }

        void AttachRecord(const Item& item, qint32 slot) {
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
        // The window gets its turn between the changes of a hundred thousand records.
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

    std::unique_ptr<Contents> contents_;
    std::shared_ptr<CollectionWriter<Fields>> writer_ = std::make_shared<CollectionWriter<Fields>>();
    std::deque<Change> waitingChanges_;
    /// By the Clock.
    qint64 waitingSince_ = 0;
    Timer throttleTimer_;
};

template <typename T>
class PersistableRootCollection<T>::Iterator {
public:
    using value_type = Item;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;

    Iterator(Contents* contents, qsizetype slot) : contents_(contents), slot_(slot) { SkipFree(); }

    const Item& operator*() const { return contents_->GetRecord(qint32(slot_)); }

    Iterator& operator++() {
        ++slot_;
        SkipFree();
        return *this;
    }

    Iterator operator++(int) {
        const auto before = *this;
        ++*this;
        return before;
    }

    bool operator==(const Iterator& other) const { return slot_ == other.slot_; }

private:
    void SkipFree() {
        while (slot_ < contents_->table.SlotCount() && !contents_->table[slot_])
            ++slot_;
    }

    Contents* contents_ = nullptr;
    qsizetype slot_ = 0;
};

template <typename T>
auto PersistableRootCollection<T>::MakeParser() -> std::function<ApplyFunction(BinaryReader&)> {
    return [this](BinaryReader& from) -> ApplyFunction {
        if (from.ReadInt32() != -1)
            throw RecordException(QStringLiteral("Not a list of records"));
        auto loaded = std::make_shared<std::unique_ptr<Contents>>(std::make_unique<Contents>());
        Contents& contents = **loaded;
        HeapGrowth heap;
        UnpersistInParallel<Fields>(
            from, [&](qint32 count) { contents.slotsByKey.reserve(count); },
            [&](std::shared_ptr<const Fields> value) {
                heap.TrackAllocation(&contents.table[contents.Put(std::move(value))]);
            });
        // Records were passed over because their number or a length is wrong, unless a newer version has put
        // something behind them.
        if (from.BytesLeft() > 0 && from.MinorVersion() <= PersistID::CurrentMinor)
            throw RecordException(QStringLiteral("%1 bytes too many").arg(from.BytesLeft()));
        return [this, loaded] { contents_ = std::move(*loaded); };
    };
}

} // namespace Velmora
