#include "backend/Signature.h"

#include "base/HttpClient.h"
#include "runtime/Deployment.h"

#include <QFile>
#include <openssl/evp.h>

#include <memory>

namespace Velmora {

namespace {

/// True if the signature of the file was made with the private key that belongs to `publicKey`. Signature and key are
/// raw bytes.
bool HasValidSignature(const QString& path, const QByteArray& signature, const QByteArray& publicKey) {
    QFile file(path);
    // Ed25519 can only verify the whole file at once, so map it into memory.
    const uchar* contents = file.open(QIODevice::ReadOnly) ? file.map(0, file.size()) : nullptr;
    if (!contents)
        throw Exception(path + ": " + file.errorString());
    const auto toBytes = [](const QByteArray& raw) { return reinterpret_cast<const uchar*>(raw.constData()); };
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, toBytes(publicKey), size_t(publicKey.size())),
        EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> verification(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return key && verification && EVP_DigestVerifyInit(verification.get(), nullptr, nullptr, nullptr, key.get()) == 1
           && EVP_DigestVerify(verification.get(), toBytes(signature), size_t(signature.size()), contents,
                               size_t(file.size()))
                  == 1;
}

} // namespace

NotSigned::NotSigned(const QString& address)
    : Exception(address + " doesn't bear the signature of the program's maker") {}

Task<> DownloadSignedFile(QString address, QString path, std::stop_token stop) {
    const HttpClient signatureClient({}), fileClient({.timeout = std::nullopt});
    // Download the signature first: the file may be large, and without a signature it is useless. If the server has
    // sent an error page instead of a signature, the size is wrong.
    constexpr qsizetype SignatureSize = 64;
    const auto signature =
        QByteArray::fromBase64((co_await signatureClient.Send({.address = address + ".sig"}, stop)).body);
    if (signature.size() != SignatureSize)
        throw NotSigned(address);
    (co_await fileClient.Send({.address = address, .saveTo = path}, stop)).RequireSuccess();
    const auto key = QByteArray::fromBase64(Deployment::Current().keys.UpdatePublicKey.toLatin1());
    co_await OnPool([=] {
        if (HasValidSignature(path, signature, key))
            return;
        QFile::remove(path);
        throw NotSigned(address);
    });
}

} // namespace Velmora
