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

/// Returns the threads that read and write the parts of files. They are separate from the common pool (see Pool), in
/// which each file that is being read blocks a thread until all its parts are finished. With many files at once, no
/// thread would be left for the parts, and the program would hang.
inline QThreadPool* GetPartsPool() {
    static QThreadPool pool;
    return &pool;
}

} // namespace Detail

/// Encodes a collection as the content of its file. The records are compressed in pieces, on all processors. The writer
/// keeps the compressed pieces, so the next save compresses only those in which a record has changed. Any thread may
/// use the writer, but only one at a time.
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
        QByteArray file = CompressPartOfRecordFile(header.Bytes());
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

    /// A chunk of records and its compressed bytes. As long as `chunk` points to these records, RecordTable doesn't
    /// change them: it puts a changed copy into the table. So if the table still has the same chunk at the next save,
    /// the compressed bytes are still right.
    struct Piece {
        std::shared_ptr<Chunk> chunk;
        QByteArray bytes;
    };

    static QByteArray CompressChunk(const Chunk& chunk) {
        BinaryWriter to;
        for (const auto& value : chunk)
            if (value)
                Persist(to, *value);
        QByteArray piece = CompressPartOfRecordFile(to.Bytes());
        piece.squeeze();
        return piece;
    }

    std::vector<Piece> pieces_;
};

/// Reads a long list on all processors. First, `onCount` gets the number of records in the list. Then `add` gets the
/// usable records in their order, on the thread of the caller, while later ones are still being read.
template <Persistable R, typename OnCount, typename Add>
void UnpersistInParallel(BinaryReader& from, OnCount onCount, Add add) {
    // Allocate the records in blocks. With a million records, this needs noticeably less memory.
    constexpr qint32 RecordsInBlock = 64;

    struct Part {
        BinaryReader from;
        /// The position of this part's first record in the whole list.
        qint32 first;
        qint32 count = 0;
        /// The records of this part, without damaged ones and those for which UnpersistData has returned false.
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
    // Keep an exception until the results are collected. If it stayed in the future, the destructor of
    // QFutureSynchronizer would throw it.
    const auto tryReadPart = [&](Part* part) {
        try {
            readPart(part);
        } catch (...) {
            part->failure = std::current_exception();
        }
    };

    // Use few and large parts: equal texts share their memory only within a part.
    const qint32 partSize = std::max(4096, totalCount / (3 * QThread::idealThreadCount()) + 1);
    std::deque<Part> parts;
    // If an exception is thrown, the destructor of this object waits for the threads. They still use `parts` and the
    // bytes of `from`.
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
        Detail::ReportUnusableRecords(typeid(R).name(), refused);
}

} // namespace Velmora
