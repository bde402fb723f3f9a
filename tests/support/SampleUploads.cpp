/*
 * Puts ready-made records straight into the program's databases, along with the files on disk that
 * belong to them. A batch comes first, because an asset is built from one. An asset or release
 * takes its digest from the same bytes that are written to its file, and an asset gets its
 * metadata in a second update after it was added. The original paths lie under /gone, where
 * nothing is written.
 */
#include "support/SampleUploads.h"

#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"
#include "submission/Releases.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRandomGenerator>

namespace Velmora::SampleUploads {

std::shared_ptr<Batch> AddBatch(const QString& name, BatchType type) {
    const auto batch = std::make_shared<Batch>();
    batch->Change([&](BatchFields& f) {
        f.Name = name;
        f.Type = type;
        f.Status = BatchStatus::Ready;
    });
    return Dbs::Batches().AddOrUpdate(batch);
}

void FillInMetadata(const std::shared_ptr<Asset>& asset, const QString& title) {
    // The fields are changed on a copy, which then goes to the database as an update.
    const auto copy = std::make_shared<Asset>(*asset);
    copy->Change([&](AssetFields& f) {
        f.Title = title;
        f.Description = "Boats at the quay, early in the morning.";
        f.ShootCountry = Refs::Countries().GetForName("Norway");
        f.ShootDate = DateTime(2020, 6, 3, 14, 33, 20);
        // More keywords than any rule requires, so that a change of such a rule affects only its own tests.
        for (const char* keyword :
             {"harbor", "boat", "morning", "quay", "water", "rope", "light", "mast", "gull", "sky"})
            f.TermRefs.Add(Dbs::Terms().FindOrAddTerm(keyword)->ID());
    });
    Dbs::Assets().AddOrUpdate(copy, false)->UpdateStatusAfterEdit(false);
}

std::shared_ptr<Asset> AddAsset(const Batch& batch, const QString& title, const QByteArray& file) {
    const auto asset = std::make_shared<Asset>(batch);
    asset->SetFieldDefaults();
    // The extension follows the batch: a video batch gives DSC0815.mov, every other type
    // DSC0815.jpg.
    asset->SetFileOrigPath("/gone/DSC0815." + QString(batch.BatchMediaType() == MediaType::Video ? "mov" : "jpg"));
    asset->SetFileHash(ComputeDigest(file));
    asset->SetFileSize(file.size());
    // The digest and size above describe exactly these bytes. If the write throws, the asset isn't
    // added.
    WriteFile(asset->LocalCopyFilePath(), file);
    FillInMetadata(Dbs::Assets().AddOrUpdate(asset, false), title);
    return asset;
}

std::shared_ptr<Release> AddRelease(const QString& name, const QByteArray& document) {
    const auto release = std::make_shared<Release>();
    release->Change([&](ReleaseFields& f) {
        f.Type = ReleaseType::Property;
        f.Name = name;
        f.FilePath = "/gone/" + name + ".jpg";
        f.FileHash = f.ScaledFileHash = ComputeDigest(document);
    });
    WriteFile(release->GetImagePath(ImgSize::Release), document);
    return Dbs::Releases().AddOrUpdate(release);
}

QByteArray MakeXmpPacket(const QByteArray& properties) {
    // The tag of rdf:Description stays open for `properties`. Prefixes other than x, rdf, dc and
    // photoshop must be declared there.
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
           "<rdf:Description xmlns:dc='http://purl.org/dc/elements/1.1/' "
           "xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' "
           + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

QByteArray MakeRandomBytes(qint64 size, quint32 seed) {
    // One word more than the whole words in `size` covers any remainder: 10 bytes take 3 words, of
    // which the last 2 bytes are dropped.
    std::vector<quint32> words(size_t(size / 4 + 1));
    // The same seed and size give the same bytes again, so files that must differ need different
    // seeds.
    QRandomGenerator(seed).fillRange(words.data(), qsizetype(words.size()));
    return {reinterpret_cast<const char*>(words.data()), size};
}

void WriteFile(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    // Opening a file doesn't create its folders, so they are made first. An existing file is
    // overwritten, and an incomplete write throws too.
    if (!QFileInfo(path).dir().mkpath(".") || !file.open(QFile::WriteOnly) || file.write(bytes) != bytes.size())
        throw Exception("Not written: " + path);
}

QByteArray ComputeDigest(const QByteArray& file) {
    // These are the 16 raw bytes, not hexadecimal text.
    return QCryptographicHash::hash(file, QCryptographicHash::Md5);
}

} // namespace Velmora::SampleUploads
