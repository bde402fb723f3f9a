/*
 * Encrypts and decrypts with AES in CBC mode through OpenSSL. Both kinds of data end in the first
 * RunCipher: texts with a key hashed from the passphrase, vocabulary records with the key and
 * initialisation vector of the current deployment. Texts are converted to UTF-8 before encryption
 * and back after decryption, while records stay raw bytes.
 */
#include "runtime/Crypto.h"

#include "base/Exception.h"
#include "runtime/Deployment.h"

#include <QCryptographicHash>
#include <openssl/evp.h>

#include <memory>

namespace Velmora {

namespace {

QByteArray RunCipher(const EVP_CIPHER* cipher, const QByteArray& key, const QByteArray& iv, const QByteArray& bytes,
                     bool encrypt) {
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    const auto* keyBytes = reinterpret_cast<const unsigned char*>(key.constData());
    const auto* ivBytes = reinterpret_cast<const unsigned char*>(iv.constData());
    // Padding makes the encrypted result longer than the input: 20 bytes become 32, of which
    // Update writes 16 and Final 16.
    QByteArray result(bytes.size() + EVP_MAX_BLOCK_LENGTH, Qt::Uninitialized);
    auto* out = reinterpret_cast<unsigned char*>(result.data());
    int bodySize = 0;
    int endSize = 0;
    // The order matters: each step runs only if those before it succeeded. The key must fit
    // exactly, but of a longer vector only the first bytes are used. When decrypting, Final checks
    // the padding, which is how a wrong key usually shows.
    if (!context || key.size() != EVP_CIPHER_key_length(cipher) || iv.size() < EVP_CIPHER_iv_length(cipher)
        || EVP_CipherInit_ex(context.get(), cipher, nullptr, keyBytes, ivBytes, encrypt) != 1
        || EVP_CipherUpdate(context.get(), out, &bodySize, reinterpret_cast<const unsigned char*>(bytes.constData()),
                            int(bytes.size()))
               != 1
        || EVP_CipherFinal_ex(context.get(), out + bodySize, &endSize) != 1)
        throw Exception(encrypt ? QStringLiteral("The text cannot be encrypted")
                                : QStringLiteral("The text is damaged or was encrypted with another key"));
    result.resize(bodySize + endSize);
    return result;
}

QByteArray RunCipher(const QString& passphrase, const QByteArray& bytes, bool encrypt) {
    // The digest has 32 bytes, just what AES-256 needs, whatever the passphrase's length.
    const QByteArray key = QCryptographicHash::hash(passphrase.toUtf8(), QCryptographicHash::Sha256);
    // The first half of the key is also the initialisation vector.
    return RunCipher(EVP_aes_256_cbc(), key, key, bytes, encrypt);
}

QByteArray RunTermDataCipher(const QByteArray& bytes, bool encrypt) {
    const auto& keys = Deployment::Current().keys;
    // fromHex skips invalid characters, so a mistyped digit gives a shorter key, which the size
    // check rejects.
    return RunCipher(EVP_aes_128_cbc(), QByteArray::fromHex(keys.TermDataKey.toLatin1()),
                     QByteArray::fromHex(keys.TermDataIV.toLatin1()), bytes, encrypt);
}

} // namespace

QByteArray Crypto::EncryptAes(const QString& passphrase, const QString& text) {
    return RunCipher(passphrase, text.toUtf8(), true);
}

QString Crypto::EncryptAesToString(const QString& passphrase, const QString& text) {
    return QString::fromLatin1(EncryptAes(passphrase, text).toBase64());
}

QString Crypto::DecryptAes(const QString& passphrase, const QByteArray& cipher) {
    return QString::fromUtf8(RunCipher(passphrase, cipher, false));
}

QString Crypto::DecryptAesString(const QString& passphrase, const QString& cipher) {
    // Even an empty text encrypts to a full block, so empty input would fail in the cipher.
    if (cipher.isEmpty())
        return {};
    // Without this option, Qt would skip invalid characters and decode the rest.
    const auto bytes = QByteArray::fromBase64Encoding(cipher.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    if (!bytes)
        throw Exception(QStringLiteral("The encrypted text is no Base64"));
    return DecryptAes(passphrase, *bytes);
}

QByteArray Crypto::EncryptTermData(const QByteArray& records) {
    return RunTermDataCipher(records, true);
}

QByteArray Crypto::DecryptTermData(const QByteArray& cipher) {
    return RunTermDataCipher(cipher, false);
}

} // namespace Velmora
