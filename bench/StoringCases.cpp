/*
 * Measures how long saving blocks the main thread, and how the time and memory for loading compare
 * with merely decompressing the same files. The baseline reads the database files directly and
 * creates no records. The cases for loading close the databases and start the environment again
 * before each round, outside the timed part.
 */
#include "Cases.h"
#include "Measure.h"
#include "base/HugePages.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "support/WaitFor.h"

#include <QDir>
#include <libdeflate.h>

#include <malloc.h>

namespace Velmora {

namespace {

QStringList ListDatabaseFiles() {
    QStringList paths;
    for (const QFileInfo& file : QDir(Env::DataPathAccountDbs()).entryInfoList({"*.db"}, QDir::Files))
        paths << file.filePath();
    return paths;
}

/// Reads and decompresses each file on this thread, without using the content. Returns the total size of the
/// decompressed data.
qsizetype Decompress(const QStringList& paths) {
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    qsizetype size = 0;
    for (const QString& path : paths) {
        QFile file(path);
        const QByteArray compressed = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        // The size of the output isn't known in advance, so this allows for twenty times the
        // input: a file of 1,000 bytes gets 24,096. A file that expands further ends the program
        // below, as does one that can't be opened, since empty input isn't a valid stream.
        QByteArray bytes(compressed.size() * 20 + 4096, Qt::Uninitialized);
        // The buffer was left uninitialized, so this advice comes before the decompressor writes
        // to it.
        AdviseHugePages(bytes.constData(), size_t(bytes.size()));
        size_t written = 0;
        if (libdeflate_deflate_decompress(decompressor.get(), compressed.data(), compressed.size(), bytes.data(),
                                          bytes.size(), &written)
            != LIBDEFLATE_SUCCESS)
            qFatal("%s does not decompress", qPrintable(path));
        size += qsizetype(written);
    }
    return size;
}

} // namespace

double MeasurePlainDecompression() {
    return MeasureMedian([] { return MeasureMs([] { Decompress(ListDatabaseFiles()); }); });
}

qint64 GetMemoryInUse() {
    const auto info = mallinfo2();
    // Large blocks get their own mappings, which `uordblks` leaves out and `hblkhd` counts.
    return qint64(info.uordblks + info.hblkhd);
}

QString MeasureSaveFreeze() {
    OpenCatalogue();
    return FormatMs(MeasureMedian([] {
        // Marks the assets as changed before each round, so that there is something to save.
        Dbs::Assets().NotifyChanged();
        return MeasureLongestFreeze([] { return Dbs::PersistIfDirtyAsync(true); });
    }));
}

QString MeasureEditSaveFreeze() {
    OpenCatalogue();
    const auto assets = Dbs::Assets().AsList();
    size_t next = 0;
    const auto editAndSave = [&]() -> Task<> {
        // Each round edits another asset: the five rounds take those at 1000, 2000 and so on up to
        // 5000, so the catalogue needs more than 5,000. The lambda isn't a coroutine but returns
        // the task of the save. The edit therefore runs as soon as it is called, and counts
        // towards the freeze.
        const auto copy = std::make_shared<Asset>(*assets[next += 1000]);
        copy->Change([](AssetFields& f) { f.Title += " again"; });
        Dbs::Assets().AddOrUpdate(copy, false);
        return Dbs::PersistIfDirtyAsync(true);
    };
    return FormatMs(MeasureMedian([&] { return MeasureLongestFreeze(editAndSave); }));
}

QString MeasureAssetsLoad() {
    OpenCatalogue();
    const QString path = Dbs::Assets().CurPath();
    const double plain = MeasureMedian([&] { return MeasureMs([&] { Decompress({path}); }); });
    const double load = MeasureMedian([] {
        // Only reading is timed, not closing and starting again.
        Dbs::Close();
        WaitFor(Env::Start());
        return MeasureMs([] { WaitFor(Dbs::Assets().ReadFiles()); });
    });
    return FormatComparison(load, "plain decompression", plain);
}

QString MeasureCatalogueLoad() {
    WaitFor(Env::Start());
    const double plain = MeasurePlainDecompression();
    const double load = MeasureMedian([] {
        Dbs::Close();
        WaitFor(Env::Start());
        return MeasureMs([] { WaitFor(Dbs::UnpersistFromFileAsync()); });
    });
    return FormatComparison(load, "plain decompression", plain);
}

QString MeasureCatalogueMemory() {
    WaitFor(Env::Start());
    // Decompress before taking the first reading of the memory. The buffers are freed by then, so
    // the difference below contains only what loading has added.
    const double plain = double(Decompress(ListDatabaseFiles()));
    const qint64 before = GetMemoryInUse();
    WaitFor(Dbs::UnpersistFromFileAsync());
    const double loaded = double(GetMemoryInUse() - before);
    return QStringLiteral("%1 MB, decompressed bytes %2 MB, ratio %3")
        .arg(loaded / 1e6, 0, 'f', 0)
        .arg(plain / 1e6, 0, 'f', 0)
        .arg(loaded / plain, 0, 'f', 1);
}

} // namespace Velmora
