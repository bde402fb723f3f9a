#include "Cases.h"
#include "Measure.h"
#include "base/HugePages.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "support/Await.h"

#include <QDir>
#include <libdeflate.h>

#include <malloc.h>

namespace Velmora {

namespace {

QStringList Files() {
    QStringList paths;
    for (const QFileInfo& file : QDir(Env::DataPathAccountDbs()).entryInfoList({"*.db"}, QDir::Files))
        paths << file.filePath();
    return paths;
}

/// Reads and decompresses each file into huge pages of its own, on one thread. Returns the size of what they hold.
qsizetype Decompress(const QStringList& paths) {
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    qsizetype size = 0;
    for (const QString& path : paths) {
        QFile file(path);
        const QByteArray packed = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        QByteArray bytes(packed.size() * 20 + 4096, Qt::Uninitialized);
        ExpectFilling(bytes.constData(), size_t(bytes.size()));
        size_t written = 0;
        if (libdeflate_deflate_decompress(decompressor.get(), packed.data(), packed.size(), bytes.data(), bytes.size(),
                                          &written)
            != LIBDEFLATE_SUCCESS)
            qFatal("%s does not decompress", qPrintable(path));
        size += qsizetype(written);
    }
    return size;
}

} // namespace

double PlainDecompression() {
    return Median([] { return TimeOf([] { Decompress(Files()); }); });
}

qint64 MemoryInUse() {
    const auto info = mallinfo2();
    return qint64(info.uordblks + info.hblkhd);
}

QString SaveHold() {
    OpenCatalogue();
    return AsText(Median([] {
        Dbs::Assets().NotifyChanged();
        return LongestHold([] { return Dbs::PersistIfDirtyAsync(true); });
    }));
}

QString EditSaveHold() {
    OpenCatalogue();
    const auto assets = Dbs::Assets().AsList();
    size_t next = 0;
    const auto editAndSave = [&]() -> Task<> {
        const auto copy = std::make_shared<Asset>(*assets[next += 1000]);
        copy->Change([](AssetFields& f) { f.Title += " again"; });
        Dbs::Assets().AddOrUpdate(copy, false);
        return Dbs::PersistIfDirtyAsync(true);
    };
    return AsText(Median([&] { return LongestHold(editAndSave); }));
}

QString RootLoad() {
    OpenCatalogue();
    const QString path = Dbs::Assets().CurPath();
    const double plain = Median([&] { return TimeOf([&] { Decompress({path}); }); });
    const double load = Median([] {
        Dbs::Close();
        Await(Env::Start());
        return TimeOf([] { Await(Dbs::Assets().ReadFiles()); });
    });
    return Compared(load, "plain decompression", plain);
}

QString CatalogueLoad() {
    Await(Env::Start());
    const double plain = PlainDecompression();
    const double load = Median([] {
        Dbs::Close();
        Await(Env::Start());
        return TimeOf([] { Await(Dbs::UnpersistFromFileAsync()); });
    });
    return Compared(load, "plain decompression", plain);
}

QString CatalogueMemory() {
    Await(Env::Start());
    const double plain = double(Decompress(Files()));
    const qint64 before = MemoryInUse();
    Await(Dbs::UnpersistFromFileAsync());
    const double loaded = double(MemoryInUse() - before);
    return QStringLiteral("%1 MB, decompressed bytes %2 MB, ratio %3")
        .arg(loaded / 1e6, 0, 'f', 0)
        .arg(plain / 1e6, 0, 'f', 0)
        .arg(loaded / plain, 0, 'f', 1);
}

} // namespace Velmora
