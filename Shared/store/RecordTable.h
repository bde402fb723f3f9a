#pragma once

#include <QtGlobal>

#include <array>
#include <memory>
#include <vector>

namespace Velmora {

/// The values of all records in a collection. Each value is immutable and has a slot, which is its position in the
/// table.
///
/// Copying the table is cheap, because the copy shares its chunks of 512 records with the original. Later changes of
/// the original don't affect the copy. So pool threads can save, sort or sum up the records of a copy while the main
/// thread changes the original.
template <typename F>
class RecordTable {
public:
    using Value = std::shared_ptr<const F>;

    static constexpr qsizetype ChunkSize = 512;
    using Chunk = std::array<Value, ChunkSize>;

    /// Returns the number of slots, including the free ones.
    qsizetype SlotCount() const { return slotCount_; }

    /// Returns the number of records.
    qsizetype Count() const { return count_; }

    const Value& operator[](qsizetype slot) const { return (*chunks_[slot / ChunkSize])[slot % ChunkSize]; }

    qsizetype Append(Value value) {
        if (slotCount_ % ChunkSize == 0)
            chunks_.push_back(std::make_shared<Chunk>());
        const qsizetype slot = slotCount_++;
        Set(slot, std::move(value));
        return slot;
    }

    /// Puts a value into a slot. A null pointer frees the slot.
    void Set(qsizetype slot, Value value) {
        auto& chunk = chunks_[slot / ChunkSize];
        if (chunk.use_count() > 1)
            chunk = std::make_shared<Chunk>(*chunk);
        auto& entry = (*chunk)[slot % ChunkSize];
        count_ += (value ? 1 : 0) - (entry ? 1 : 0);
        entry = std::move(value);
    }

    /// Calls `action` with each record's value, in the order of the slots.
    template <typename Action>
    void ForEach(Action action) const {
        for (const auto& chunk : chunks_)
            for (const Value& value : *chunk)
                if (value)
                    action(value);
    }

    /// Returns the chunks, for work that is divided among threads. If two copies of a table have the same pointer to a
    /// chunk, its records are equal in both.
    const std::vector<std::shared_ptr<Chunk>>& Chunks() const { return chunks_; }

private:
    std::vector<std::shared_ptr<Chunk>> chunks_;
    qsizetype slotCount_ = 0;
    qsizetype count_ = 0;
};

} // namespace Velmora
