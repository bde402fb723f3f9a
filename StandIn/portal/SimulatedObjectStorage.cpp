/*
 * Stores uploaded files in numbered parts and hands them out again under signed addresses.
 * AuthorizeUploadOfFilePart opens an upload and signs the address of one part, StorePart checks
 * that signature and writes the bytes, and JoinParts turns the parts into the final file, which
 * Download then serves. Requests that come through the proxy are unpacked and sent through Answer
 * again, so they meet the same checks as direct ones. The list of uploads lives in memory, while
 * the bytes and the signing secret lie in Folder().
 */
#include "StandIn/portal/SimulatedObjectStorage.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "runtime/Crypto.h"
#include "runtime/Deployment.h"

#include <QMimeDatabase>

namespace Velmora {

namespace {

constexpr char DigestHeader[] = "X-Storage-Content-Sha256";
constexpr char AuthorizationHeader[] = "X-Storage-Authorization";
constexpr char PartContentType[] = "application/octet-stream";
// With parts of 5 MiB, this limits a file to 52,428,800,000 bytes.
constexpr int MaxParts = 10'000;

} // namespace

AgencyAnswer SimulatedObjectStorage::Answer(const AgencyRequest& request) {
    if (request.method == "PUT" && request.path.startsWith("upload-proxy"))
        return HandleUploadThroughProxy(request);
    if (const auto ids = MatchPath(u"storage/%1/parts/%2", request.path); ids && request.method == "PUT")
        return StorePart(request, ids->at(0), ids->at(1));
    if (const auto ids = MatchPath(u"storage/%1/%2", request.path); ids && request.method == "GET")
        return Download(request, ids->at(0));
    throw HttpError(404, "There is no such object.");
}

QJsonObject SimulatedObjectStorage::AuthorizeUploadOfFilePart(const QString& key, int part, const QString& sha256) {
    // The digest must have 64 characters and also decode to 32 bytes. Since fromHex skips
    // characters that aren't hex digits, 64 digits with spaces between them would pass the second
    // test alone.
    if (part < 1 || part > MaxParts || QByteArray::fromHex(sha256.toLatin1()).size() != 32 || sha256.size() != 64)
        throw HttpError(400, "A part needs its number and its SHA-256 digest.");
    // The [] operator creates the upload if the key is new. StorePart relies on this, because it
    // answers 404 for a key that was never authorized.
    if (uploads_[key].isComplete)
        throw HttpError(409, "The file is whole already.");
    // StorePart signs and compares the digest as text, so its letter case must be settled before
    // the first signature.
    const QString digest = sha256.toLower();
    const QString signature = Signature({key, QString::number(part), digest});
    return {
        {"upload_url",
         server_.Address(QStringLiteral("storage/%1/parts/%2?signature=%3").arg(key).arg(part).arg(signature))},
        {"headers", QJsonObject{{"Content-Type", PartContentType},
                                {DigestHeader, digest},
                                {AuthorizationHeader, Signature({signature})}}},
    };
}

// The user's name must be decrypted first, because the proxy's signature covers the plain name
// together with the target, the storage's own authorization header and the proxy key. A change to
// any of them gives another hash and status 403.
AgencyAnswer SimulatedObjectStorage::HandleUploadThroughProxy(const AgencyRequest& request) {
    const QString target = FormValue(request.rawQuery, u"target");
    const Deployment& deployment = Deployment::Current();
    QString user;
    try {
        user = Crypto::DecryptAesString(deployment.passphrases.Proxy,
                                        QString::fromLatin1(request.headers.Get("X-VL-User")));
    } catch (const Exception&) {
        throw HttpError(403, "The proxy can't read the user's name.");
    }
    const QString signedText =
        target + QString::fromUtf8(request.headers.Get(AuthorizationHeader)) + deployment.keys.ProxySignature + user;
    if (request.headers.Get("X-VL-Signature") != QByteArray::fromHex(Sha256Hex(signedText.toUtf8())).toBase64())
        throw HttpError(403, "The proxy's signature is wrong.");
    if (!target.startsWith(server_.Address("storage/")))
        throw HttpError(403, "The proxy leads to the storage only.");
    // The target's path loses its leading slash, since Answer matches paths such as
    // "storage/7/parts/2". Headers and body are passed on unchanged, because StorePart checks them
    // against the storage's signature.
    const QUrl address(target);
    return Answer({"PUT", address.path().mid(1), QUrlQuery(address), request.headers, request.body,
                   address.query(QUrl::FullyEncoded).toLatin1()});
}

AgencyAnswer SimulatedObjectStorage::StorePart(const AgencyRequest& request, const QString& key,
                                               const QString& number) {
    const QByteArray digest = request.headers.Get(DigestHeader);
    // The signature is calculated again from the key, part number and digest of this request, so
    // an address that was issued for part 2 fails for part 3. The authorization header is a
    // signature of that signature.
    const QString signature = Signature({key, number, QString::fromLatin1(digest)});
    if (FormValue(request.rawQuery, u"signature") != signature || request.headers.Get("Content-Type") != PartContentType
        || request.headers.Get(AuthorizationHeader) != Signature({signature}).toLatin1())
        throw HttpError(403, "The signature doesn't match the request.");
    const auto upload = uploads_.find(key);
    if (upload == uploads_.end() || upload->isComplete)
        throw HttpError(404, "There is no such upload.");
    if (request.body.isEmpty() || request.body.size() > PartSize)
        throw HttpError(400, "The part is empty or too large.");
    if (Sha256Hex(request.body) != digest)
        throw HttpError(400, "The part doesn't match its digest.");

    // Write each part to its final position in the file, so that JoinParts needn't copy anything.
    QFile file(GetPath(key) + ".part");
    // ReadWrite keeps the parts that are already in the file, whereas WriteOnly alone would empty
    // it. Parts can come in any order: part 3 starts at byte 2 * 5,242,880 = 10,485,760. Flushing
    // makes a write error show up here, before the part is recorded.
    if (!file.open(QIODevice::ReadWrite) || !file.seek((number.toInt() - 1) * PartSize)
        || file.write(request.body) != request.body.size() || !file.flush())
        throw HttpError(507, file.errorString());
    // The ETag depends on the digest through the signature. If a part is sent again with other
    // bytes, its old ETag no longer fits in JoinParts.
    const QString etag = Signature({number, signature}).first(32);
    upload->parts[number.toInt()] = {etag, request.body.size()};
    return {.headers = {{"ETag", (hasWeakETags ? "W/\"" : "\"") + etag.toLatin1() + '"'}}};
}

void SimulatedObjectStorage::JoinParts(const QString& key, const QJsonArray& etags) {
    Upload& upload = uploads_[key];
    qint64 size = 0;
    int number = 0;
    for (const QJsonValue entry : etags) {
        if (entry["part_number"] != ++number)
            throw HttpError(400, "The parts must be listed from 1, in their order.");
        const auto part = upload.parts.find(number);
        if (part == upload.parts.end() || part->second.etag != entry["etag"].toString().remove('"'))
            throw HttpError(400, QStringLiteral("Part %1 has not come, or has another ETag.").arg(number));
        // This tests the sum of the parts before the current one. After parts of 5 MiB and 2 MiB,
        // a third entry finds 7 MiB, which isn't a multiple of PartSize, and is refused.
        if (size % PartSize != 0)
            throw HttpError(400, "Only the last part may be short.");
        size += part->second.size;
    }
    if (size_t(number) != upload.parts.size())
        throw HttpError(400, "The list lacks parts that have come.");
    // If the file is already complete, the client has missed the first answer and repeats its request. That isn't an
    // error.
    if (upload.isComplete)
        return;
    QFile file(GetPath(key) + ".part");
    // Resizing cuts off bytes that remain if the last part was first sent longer and then again
    // shorter. The file gets its final name last, so a failure before that leaves nothing at
    // GetPath.
    if (!file.open(QIODevice::ReadWrite) || !file.resize(size) || !file.rename(GetPath(key)))
        throw HttpError(507, file.errorString());
    upload.isComplete = true;
}

// Works at any stage of an upload, because removing a file that doesn't exist does nothing. Later
// requests for parts get 404 until a new authorization creates the upload again.
void SimulatedObjectStorage::Remove(const QString& key) {
    uploads_.remove(key);
    QFile::remove(GetPath(key));
    QFile::remove(GetPath(key) + ".part");
}

AgencyAnswer SimulatedObjectStorage::Download(const AgencyRequest& request, const QString& key) {
    // Only the key is signed. The file name in the path merely decides the content type, by its
    // extension.
    if (FormValue(request.rawQuery, u"signature") != Signature({key}))
        throw HttpError(403, "The signature doesn't match the request.");
    QFile file(GetPath(key));
    if (!file.open(QIODevice::ReadOnly))
        throw HttpError(404, "There is no such object.");
    const auto type = QMimeDatabase().mimeTypeForFile(request.path, QMimeDatabase::MatchExtension);
    return {.body = file.readAll(), .headers = {{"Content-Type", type.name().toLatin1()}}};
}

QString SimulatedObjectStorage::GetPath(const QString& key) {
    return Folder() + '/' + key;
}

QString SimulatedObjectStorage::GetDownloadAddress(const QString& key, const QString& fileName) {
    // A slash in the name would add a segment to the path. The address is then filled in by a
    // single call of arg, so that percent codes in the name, such as %20, aren't taken for place
    // markers.
    const auto name = QString::fromLatin1(QUrl::toPercentEncoding(QString(fileName).replace('/', '_')));
    return server_.Address(QStringLiteral("storage/%1/%2?signature=%3").arg(key, name, Signature({key})));
}

QString SimulatedObjectStorage::Signature(const QStringList& values) {
    if (secret_.isEmpty()) {
        // The program stores the signed addresses of releases, so the secret must stay the same after a restart.
        const QString path = Folder() + "/secret.json";
        if (!QFile::exists(path))
            SaveJsonFile(path, {{"secret", RandomText()}});
        secret_ = LoadJsonFile(path).value("secret").toString();
    }
    // The line breaks keep the values apart: without them, "1" and "23" would give the same hash
    // as "12" and "3".
    return QString::fromLatin1(Sha256Hex((values.join('\n') + secret_).toUtf8()));
}

QString SimulatedObjectStorage::Folder() {
    if (!server_.Folder().isEmpty()) {
        QDir(server_.Folder()).mkpath("storage");
        return server_.Folder() + "/storage";
    }
    // QTemporaryDir creates its folder when it is constructed and deletes it when it is destroyed,
    // so without a server folder the files last only as long as this object.
    if (!temporaryFolder_)
        temporaryFolder_.emplace();
    if (!temporaryFolder_->isValid())
        throw Exception(temporaryFolder_->errorString());
    return temporaryFolder_->path();
}

} // namespace Velmora
