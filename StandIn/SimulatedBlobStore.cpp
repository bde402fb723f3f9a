/*
 * Keeps downloadable archives in memory and serves them by path. SignAndPutFile stores each
 * archive together with a detached signature under the same path plus ".sig". PutDownloadableFile
 * also enters the file in index_, which is served as runtime.json, while PutUpdate leaves the
 * index alone. MakeZip packs the archives in memory with libzip.
 */
#include "StandIn/SimulatedBlobStore.h"

#include "StandIn/SampleVocabulary.h"
#include "base/Json.h"
#include "catalogue/Refs.h"
#include "store/RootFiles.h"

#include <QCryptographicHash>
#include <QFile>
#include <QStandardPaths>
#include <openssl/pem.h>

#include <memory>
#include <zip.h>

namespace Velmora {

namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

/// Reads the private key with which updates are signed. The program of the same build has its public key.
Key ReadSigningKey() {
    const QByteArray pem = ReadWholeFile(QStringLiteral(VELMORA_SIGNING_KEY));
    // The BIO reads directly from the memory of `pem` without copying it, so `pem` must outlive
    // it.
    const std::unique_ptr<BIO, decltype(&BIO_free)> file(BIO_new_mem_buf(pem.constData(), int(pem.size())), BIO_free);
    return {PEM_read_bio_PrivateKey(file.get(), nullptr, nullptr, nullptr), EVP_PKEY_free};
}

} // namespace

SimulatedBlobStore::SimulatedBlobStore() {
    for (const auto& [key, tool] : {std::pair{"ffml", "ffmpeg"}, {"ffpl", "ffprobe"}}) {
        // If the tool isn't installed, the file can't be opened and the index gets no entry for
        // it.
        QFile file(QStandardPaths::findExecutable(tool));
        if (file.open(QIODevice::ReadOnly))
            PutDownloadableFile(key, 1, file.readAll());
    }
}

AgencyAnswer SimulatedBlobStore::Answer(const AgencyRequest& request) {
    // Drops only the first segment, which selects the service, so the rest matches the keys of
    // files_.
    const auto name = request.path.section('/', 1);
    if (name == "runtime.json")
        return AgencyAnswer::Json(Json::Write(index_));
    const auto file = files_.constFind(name);
    if (file == files_.constEnd())
        return {404, "There is no such blob"};
    return {.body = *file, .headers = {{"Content-Type", name.endsWith(".sig") ? "text/plain" : "application/zip"}}};
}

// The key "td3" with version 1 gives the archive "runtime/td3-1" with a single entry "td3-1". The
// digest is that of the unpacked file, not of the archive. The index is changed last, so it
// doesn't list a file whose signing has failed.
void SimulatedBlobStore::PutDownloadableFile(const QString& key, int version, const QByteArray& file) {
    const auto name = QStringLiteral("%1-%2").arg(key).arg(version);
    SignAndPutFile("runtime/" + name, MakeZip({{name.toUtf8(), file}}));
    const auto digest = QCryptographicHash::hash(file, QCryptographicHash::Md5).toHex();
    index_.items[key] = {version, QString::fromLatin1(digest)};
}

void SimulatedBlobStore::PutVocabulary(const Terms::Vocabulary& vocabulary, const Language& language) {
    // The program looks for the vocabularies under the keys "td3", "td4" and so on.
    PutDownloadableFile(QStringLiteral("td%1").arg(language.Index + 3), 1,
                        SampleVocabulary::MakeTermDataFile(vocabulary, language));
}

void SimulatedBlobStore::PutSampleVocabulary() {
    for (const auto* locale : {"en", "de"}) {
        const Language& language = Refs::Languages().GetForLocale(locale);
        PutVocabulary(SampleVocabulary::GetForLanguage(language), language);
    }
}

// Version "1.3.0" gives "updates/velmora-linux-1.3.0.zip" with the entry
// "velmora-linux-1.3.0.run". This doesn't announce the version; SimulatedBackend::versions does
// that.
void SimulatedBlobStore::PutUpdate(const QString& version, const QByteArray& program) {
    const QString name = "velmora-linux-" + version;
    // The archive doesn't mark the program as executable, as if it had been packed on Windows. Velmora must cope with
    // that.
    SignAndPutFile("updates/" + name + ".zip", MakeZip({{name.toUtf8() + ".run", program}}));
}

void SimulatedBlobStore::SignAndPutFile(const QString& path, const QByteArray& archive) {
    const Key key = ReadSigningKey();
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> signer(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // Fits a key type such as Ed25519, whose signatures have 64 bytes. Such keys need the null
    // digest and the one-shot EVP_DigestSign below, because they do their own hashing.
    std::array<uchar, 64> signature{};
    size_t signatureSize = signature.size();
    // A key that couldn't be read is null, so it is checked before OpenSSL uses it. Neither file
    // is stored if a step fails.
    if (!key || EVP_DigestSignInit(signer.get(), nullptr, nullptr, nullptr, key.get()) != 1
        || EVP_DigestSign(signer.get(), signature.data(), &signatureSize,
                          reinterpret_cast<const uchar*>(archive.data()), size_t(archive.size()))
               != 1)
        throw Exception("The stand-in can't sign " + path);
    files_[path] = archive;
    files_[path + ".sig"] = QByteArrayView(signature).toByteArray().toBase64();
}

QByteArray MakeZip(const std::vector<ZipEntry>& entries) {
    zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, nullptr);
    // Without this call, zip_close would free the buffer. But the archive is read from it afterwards.
    zip_source_keep(target);
    zip_t* archive = zip_open_from_source(target, ZIP_TRUNCATE, nullptr);
    // A name that ends with a slash becomes a directory. zip_source_buffer doesn't copy the
    // contents, so `entries` must stay unchanged until zip_close has written them.
    for (const auto& [name, contents, mode] : entries) {
        const auto index =
            name.endsWith('/')
                ? zip_dir_add(archive, name.constData(), 0)
                : zip_file_add(archive, name.constData(),
                               zip_source_buffer(archive, contents.constData(), contents.size(), 0), ZIP_FL_OVERWRITE);
        // The upper 16 bits of the attributes hold the Unix mode: octal 755 is 0x1ED and becomes
        // 0x1ED0000.
        zip_file_set_external_attributes(archive, index, 0, ZIP_OPSYS_UNIX, mode << 16);
    }
    // Writes the archive and frees `archive` on success. After a failure it still exists, so its
    // error text can be read.
    if (zip_close(archive) != 0)
        throw Exception(QString::fromUtf8(zip_strerror(archive)));
    zip_source_open(target);
    // The position at the end is the size of the archive. The buffer can stay uninitialized
    // because the read then fills it.
    zip_source_seek(target, 0, SEEK_END);
    QByteArray bytes(zip_source_tell(target), Qt::Uninitialized);
    zip_source_seek(target, 0, SEEK_SET);
    zip_source_read(target, bytes.data(), bytes.size());
    zip_source_close(target);
    // Gives up the extra reference that zip_source_keep took.
    zip_source_free(target);
    return bytes;
}

} // namespace Velmora
