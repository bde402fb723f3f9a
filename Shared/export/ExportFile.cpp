/*
 * Writes records to a text file: a header, then one line per record in sorted order.
 * WriteExportFile takes the given records or asks RecordSource for all of them, lets WriteRecords
 * do the work, and turns any exception into a report, an alert and the result false. File access
 * and sorting run through OnPool, while the records themselves are read outside it, in time
 * slices. PendingExport only keeps the list of unfinished paths, and WriteExportFile doesn't
 * create one itself.
 */
#include "export/ExportFile.h"

#include "agency/Boards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "export/ExportText.h"
#include "grids/Sorts.h"
#include "runtime/AppEvent.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "submission/Batches.h"
#include "submission/Releases.h"

#include <QSaveFile>

namespace Velmora {

namespace {

using ID = ColumnID;

// No lock guards this list, so PendingExport objects must be created, destroyed and queried on one
// thread.
QStringList pendingPaths;

template <typename T>
using Records = std::vector<std::shared_ptr<T>>;

/// Lists the records for an export if the user hasn't selected any: all records of this collection. The file is sorted
/// by this column in descending order.
template <auto Collection, ColumnID Column>
struct CollectionSource {
    static auto List() { return Collection().AsList(); }

    template <typename T>
    static FastSort<T> Sort() {
        return ColumnSort<T>(-1, ColumnDefs::Find(Column)->Property);
    }
};

template <typename T>
struct RecordSource;

template <>
struct RecordSource<Asset> : CollectionSource<&Dbs::Assets, ID::AssetMasterID> {
    // Hides the List of the base class to leave out deleted assets. A list that the caller passes
    // to WriteExportFile isn't filtered.
    static Records<Asset> List() {
        auto assets = Dbs::Assets().AsList();
        std::erase_if(assets, [](const auto& asset) { return asset->IsDeleted(); });
        return assets;
    }
};

template <>
struct RecordSource<Release> : CollectionSource<&Dbs::Releases, ID::ReleaseAddedAt> {};

template <>
struct RecordSource<Batch> : CollectionSource<&Dbs::Batches, ID::BatchKRTID> {};

template <>
struct RecordSource<Term> : CollectionSource<&Dbs::Terms, ID::TermUseCount> {};

template <>
struct RecordSource<Board> : CollectionSource<&Dbs::Boards, ID::BoardAddedAt> {};

template <>
struct RecordSource<Statement> : CollectionSource<&Dbs::Statements, ID::StatementPeriodStr> {};

template <>
struct RecordSource<Sale> : CollectionSource<&Dbs::Sales, ID::SaleSalesDate> {};

template <>
struct RecordSource<Activity> {
    static Records<Activity> List() { return Dbs::Activities().AsList(); }

    template <typename T>
    static FastSort<T> Sort() {
        // The fields of activities have no column, so the sort is made from a name instead of a
        // ColumnID.
        return ActivitySort(-1, u"Date");
    }
};

/// Returns the indexes of the records in the order in which the file lists them.
template <typename T>
Task<std::vector<qint32>> GetSortedOrder(SharedList<T> records) {
    // Applies to records passed by the caller too, so a selection is sorted like a full export.
    const FastSort<T> sort = RecordSource<T>::template Sort<T>();
    SortKeys keys;
    TimeSlice timeSlice;
    for (const auto& record : *records) {
        // Collects the keys first, so that the sorting on the pool doesn't touch the records.
        keys.Add(sort.GetSortKey(*record));
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
    }
    co_return co_await OnPool([keys = std::move(keys), ascending = sort.IsAscending()]() mutable {
        return std::move(keys).GetSortedIndexes(ascending);
    });
}

void ThrowIfFailed(bool succeeded, const QSaveFile& file) {
    if (!succeeded)
        throw Exception(Env::rsc(Phrase::ExportNotWritten, file.fileName(), GetWriteError(file)));
}

void Append(QSaveFile& file, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    // Compares bytes, not characters, because one character can take several bytes in UTF-8. The
    // flush makes a write error show up at this block.
    ThrowIfFailed(file.write(bytes) == bytes.size() && file.flush(), file);
}

/// Writes the file. If there is an older file with this name, QSaveFile replaces it only when the new one is complete.
template <typename T>
Task<> WriteRecords(std::shared_ptr<QSaveFile> file, SharedList<T> records) {
    // Counts UTF-16 units: 1,048,576 of them give at most 3 MiB of UTF-8, plus the rest of the
    // last line.
    constexpr qsizetype BlockSize = 1 << 20;
    const ExportLines<T> lines;
    // Opens the file before sorting, so a path that can't be written fails early.
    co_await OnPool([file] { ThrowIfFailed(file->open(QFile::WriteOnly), *file); });
    QString text = lines.Header() + '\n';
    const auto order = co_await GetSortedOrder(records);
    TimeSlice timeSlice;
    for (const qint32 index : order) {
        text += lines.Line(*(*records)[index]) + '\n';
        // The exchange leaves `text` empty for the next block. Awaiting each block keeps them in
        // order.
        if (text.size() >= BlockSize)
            co_await OnPool([file, block = std::exchange(text, {})] { Append(*file, block); });
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
    }
    co_await OnPool([file, text] {
        Append(*file, text);
        ThrowIfFailed(file->commit(), *file);
    });
}

} // namespace

PendingExport::PendingExport(QString path) : path_(std::move(path)) {
    pendingPaths << path_;
}

PendingExport::~PendingExport() {
    // Removes one entry only, so a second export to the same path stays listed.
    pendingPaths.removeOne(path_);
}

const QStringList& PendingExport::GetPathsOfUnfinishedFiles() {
    return pendingPaths;
}

template <typename T>
Task<bool> WriteExportFile(QString path, SharedList<T> records) {
    const auto file = std::make_shared<QSaveFile>(path);
    std::exception_ptr failure;
    try {
        co_await WriteRecords(file, records ? records : MakeSharedList(RecordSource<T>::List()));
    } catch (...) {
        // A catch block can't contain co_await, so the exception is kept for the cleanup below.
        failure = std::current_exception();
    }
    if (!failure)
        co_return true;
    // The file isn't open if opening it failed or if commit has already closed it.
    if (file->isOpen())
        co_await OnPool([file] {
            file->cancelWriting();
            // After cancelWriting, the call of commit doesn't replace the older file, but only deletes the incomplete
            // temporary one.
            file->commit();
        });
    VL::ReportAppEvent(AppEvent::ExportFailed, failure);
    Env::Platform().ShowAlertDialog(GetMessage(failure), AlertStyle::Warning);
    co_return false;
}

// The template is defined only in this .cpp file, so each exportable type needs a line here. Calls
// for other types compile but don't link.
template Task<bool> WriteExportFile(QString path, SharedList<Activity> records);
template Task<bool> WriteExportFile(QString path, SharedList<Asset> records);
template Task<bool> WriteExportFile(QString path, SharedList<Batch> records);
template Task<bool> WriteExportFile(QString path, SharedList<Board> records);
template Task<bool> WriteExportFile(QString path, SharedList<Release> records);
template Task<bool> WriteExportFile(QString path, SharedList<Sale> records);
template Task<bool> WriteExportFile(QString path, SharedList<Statement> records);
template Task<bool> WriteExportFile(QString path, SharedList<Term> records);

} // namespace Velmora
