#pragma once

#include "base/HugePages.h"
#include "store/PersistableRootObject.h"
#include "store/RecordTable.h"

#include <QThread>
#include <QThreadPool>
#include <QtConcurrent>

#include <deque>

namespace Velmora {

namespace Detail {

/// Where a file's parts are worked on. Whoever waits for them holds a thread of the common pool; if they needed one as
/// well, reading more files at once than there are processors would never end.
inline QThreadPool* GetPartsPool() {
    static QThreadPool pool;
    return &pool;
}

} // namespace Detail

/// Writes a collection's file in pieces, on all processors, and keeps them: the next save compresses only the pieces in
/// which a record has changed. It belongs to the pool, one save at a time.
template <Persistable F>
class CollectionWriter {
public:
    QByteArray Write(PersistID id, const RecordTable<F>& table) {
        const auto& chunks = table.Chunks();
        pieces_.resize(chunks.size());
        std::vector<size_t> changed;
        for (size_t i = 0; i < chunks.size(); ++i)
            if (pieces_[i].chunk != chunks[i])
                changed.push_back(i);
        QtConcurrent::blockingMap(Detail::GetPartsPool(), changed,
                                  [&](size_t i) { pieces_[i] = {chunks[i], CompressChunk(*chunks[i])}; });

        BinaryWriter header;
        header.WriteInt32(id.value);
        header.WriteInt32(-1);
        header.WriteInt32(qint32(table.Count()));
        QByteArray file = DeflatePiece(header.Bytes());
        qsizetype size = file.size() + DeflateEnd.size();
        for (const Piece& piece : pieces_)
            size += piece.bytes.size();
        file.reserve(size);
        for (const Piece& piece : pieces_)
            file += piece.bytes;
        return file.append(DeflateEnd);
    }

private:
    using Chunk = typename RecordTable<F>::Chunk;

    struct Piece {
        std::shared_ptr<Chunk> chunk;
        QByteArray bytes;
    };

    static QByteArray CompressChunk(const Chunk& chunk) {
        BinaryWriter to;
        for (const auto& value : chunk)
            if (value)
                Persist(to, *value);
        QByteArray piece = DeflatePiece(to.Bytes());
        piece.squeeze();
        return piece;
    }

    std::vector<Piece> pieces_;
};

/// Reads a long list on all processors. `onCount` is told how many records there are at most; then `add` gets the
/// usable ones in their order, on the caller's thread, while later ones are still being read.
template <Persistable R, typename OnCount, typename Add>
void UnpersistInParallel(BinaryReader& from, OnCount onCount, Add add) {
    // Neighbours share their memory: with a million records that counts.
    constexpr qint32 RecordsInBlock = 64;

    struct Part {
        BinaryReader from;
        qint32 first;
        qint32 count = 0;
        std::vector<std::shared_ptr<const R>> values = {};
        qint32 refused = 0;
        bool damaged = false;
        std::exception_ptr failure = {};
    };

    const qint32 totalCount = from.ReadCount(4);
    const auto readPart = [totalCount](Part* part) {
        ReadContext context;
        HeapGrowth heap;
        part->from.SetContext(&context);
        part->values.reserve(part->count);
        std::shared_ptr<std::vector<R>> block;
        part->refused = UnpersistRecords<R>(part->from, part->count, part->first, totalCount, [&](R&& record) {
            if (!block || block->size() == RecordsInBlock) {
                block = std::make_shared<std::vector<R>>();
                block->reserve(std::min<size_t>(RecordsInBlock, part->count - part->values.size()));
                heap.TrackAllocation(block->data());
            }
            block->push_back(std::move(record));
            part->values.emplace_back(block, &block->back());
        });
        part->damaged = context.damaged;
    };
    // A future that holds a failure would throw it again when its synchronizer is destroyed.
    const auto tryReadPart = [&](Part* part) {
        try {
            readPart(part);
        } catch (...) {
            part->failure = std::current_exception();
        }
    };

    // Few and large parts, since only within a part equal texts are kept once.
    const qint32 partSize = std::max(4096, totalCount / (3 * QThread::idealThreadCount()) + 1);
    std::deque<Part> parts;
    // Whatever is thrown, the parts are done with before their bytes go.
    QFutureSynchronizer<void> futures;
    for (qint32 first = 0; first < totalCount; first += partSize) {
        Part& part = parts.emplace_back(Part{from, first, std::min(partSize, totalCount - first)});
        for (qint32 i = 0; i < part.count; ++i)
            from.ReadRawBytes(from.ReadCount(1));
        futures.addFuture(QtConcurrent::run(Detail::GetPartsPool(), tryReadPart, &part));
    }

    onCount(totalCount);
    qint32 refused = 0;
    for (QFuture<void> future : futures.futures()) {
        future.waitForFinished();
        Part& part = parts.front();
        if (part.failure)
            std::rethrow_exception(part.failure);
        refused += part.refused;
        if (part.damaged)
            from.MarkDamaged();
        for (auto& value : part.values)
            add(std::move(value));
        parts.pop_front();
    }
    if (refused > 0)
        Detail::ReportRefusedRecords(typeid(R).name(), refused);
}

} // namespace Velmora
