#pragma once

#include <QtGlobal>

#include <array>
#include <memory>
#include <vector>

namespace Velmora {

/// The immutable values of a collection's records, by slot. A copy costs a pointer for every 512 records and stays as
/// it was taken, whatever changes later: hand it to the pool to save, sort or add up without holding the main thread.
template <typename F>
class RecordTable {
public:
    using Value = std::shared_ptr<const F>;

    static constexpr qsizetype ChunkSize = 512;
    using Chunk = std::array<Value, ChunkSize>;

    /// The slots there are, the empty ones included.
    qsizetype SlotCount() const { return slotCount_; }

    /// The records there are.
    qsizetype Count() const { return count_; }

    const Value& operator[](qsizetype slot) const { return (*chunks_[slot / ChunkSize])[slot % ChunkSize]; }

    qsizetype Append(Value value) {
        if (slotCount_ % ChunkSize == 0)
            chunks_.push_back(std::make_shared<Chunk>());
        const qsizetype slot = slotCount_++;
        Set(slot, std::move(value));
        return slot;
    }

    /// An empty value leaves the slot free.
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

    /// The chunks, for work that is split among threads. Equal pointers hold equal records.
    const std::vector<std::shared_ptr<Chunk>>& Chunks() const { return chunks_; }

private:
    std::vector<std::shared_ptr<Chunk>> chunks_;
    qsizetype slotCount_ = 0;
    qsizetype count_ = 0;
};

} // namespace Velmora
