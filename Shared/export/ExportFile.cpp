#include "export/ExportFile.h"

#include "agency/Boards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/Turns.h"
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

QStringList pendingPaths;

template <typename T>
using Records = std::vector<std::shared_ptr<T>>;

/// Where all records of a kind are, and the column that a file of them is sorted by.
template <auto Collection, ColumnID Column>
struct From {
    static auto List() { return Collection().AsList(); }

    template <typename T>
    static FastSort<T> Sort() {
        return ColumnSort<T>(-1, ColumnDefs::Find(Column)->Property);
    }
};

template <typename T>
struct All;

template <>
struct All<Asset> : From<&Dbs::Assets, ID::AssetMasterID> {
    static Records<Asset> List() {
        auto assets = Dbs::Assets().AsList();
        std::erase_if(assets, [](const auto& asset) { return asset->IsDeleted(); });
        return assets;
    }
};

template <>
struct All<Release> : From<&Dbs::Releases, ID::ReleaseAddedAt> {};

template <>
struct All<Batch> : From<&Dbs::Batches, ID::BatchKRTID> {};

template <>
struct All<Term> : From<&Dbs::Terms, ID::TermUseCount> {};

template <>
struct All<Board> : From<&Dbs::Boards, ID::BoardAddedAt> {};

template <>
struct All<Statement> : From<&Dbs::Statements, ID::StatementPeriodStr> {};

template <>
struct All<Sale> : From<&Dbs::Sales, ID::SaleSalesDate> {};

template <>
struct All<Activity> {
    static Records<Activity> List() { return Dbs::Activities().AsList(); }

    template <typename T>
    static FastSort<T> Sort() {
        return ActivitySort(-1, u"Date");
    }
};

/// The places of the records in the file.
template <typename T>
Task<std::vector<qint32>> Order(Selected<T> records) {
    const FastSort<T> sort = All<T>::template Sort<T>();
    SortKeys keys;
    Turns turns;
    for (const auto& record : *records) {
        keys.Add(sort.KeyOf(*record));
        if (turns.IsOver())
            co_await turns.Next();
    }
    co_return co_await OnPool([keys = std::move(keys), ascending = sort.IsAscending()]() mutable {
        return std::move(keys).Order(ascending);
    });
}

void Require(bool succeeded, const QSaveFile& file) {
    if (!succeeded)
        throw Exception(Env::rsc(Phrase::ExportNotWritten, file.fileName(), WriteErrorOf(file)));
}

void Append(QSaveFile& file, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    Require(file.write(bytes) == bytes.size() && file.flush(), file);
}

/// The old file makes way only when the new one is complete.
template <typename T>
Task<> Write(std::shared_ptr<QSaveFile> file, Selected<T> records) {
    constexpr qsizetype BlockSize = 1 << 20;
    const ExportLines<T> lines;
    co_await OnPool([file] { Require(file->open(QFile::WriteOnly), *file); });
    QString text = lines.Header() + '\n';
    const auto order = co_await Order(records);
    Turns turns;
    for (const qint32 place : order) {
        text += lines.Line(*(*records)[place]) + '\n';
        if (text.size() >= BlockSize)
            co_await OnPool([file, block = std::exchange(text, {})] { Append(*file, block); });
        if (turns.IsOver())
            co_await turns.Next();
    }
    co_await OnPool([file, text] {
        Append(*file, text);
        Require(file->commit(), *file);
    });
}

} // namespace

PendingExport::PendingExport(QString path) : path_(std::move(path)) {
    pendingPaths << path_;
}

PendingExport::~PendingExport() {
    pendingPaths.removeOne(path_);
}

const QStringList& PendingExport::Paths() {
    return pendingPaths;
}

template <typename T>
Task<bool> WriteExportFile(QString path, Selected<T> records) {
    const auto file = std::make_shared<QSaveFile>(path);
    std::exception_ptr failure;
    try {
        co_await Write(file, records ? records : Select(All<T>::List()));
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure)
        co_return true;
    if (file->isOpen())
        co_await OnPool([file] {
            file->cancelWriting();
            // That deletes what there is of it.
            file->commit();
        });
    VL::ReportAppEvent(AppEvent::ExportFailed, failure);
    Env::Platform().ShowAlertDialog(MessageOf(failure), AlertStyle::Warning);
    co_return false;
}

template Task<bool> WriteExportFile(QString path, Selected<Activity> records);
template Task<bool> WriteExportFile(QString path, Selected<Asset> records);
template Task<bool> WriteExportFile(QString path, Selected<Batch> records);
template Task<bool> WriteExportFile(QString path, Selected<Board> records);
template Task<bool> WriteExportFile(QString path, Selected<Release> records);
template Task<bool> WriteExportFile(QString path, Selected<Sale> records);
template Task<bool> WriteExportFile(QString path, Selected<Statement> records);
template Task<bool> WriteExportFile(QString path, Selected<Term> records);

} // namespace Velmora
