#pragma once

#include <QByteArray>
#include <QString>

namespace Velmora {

/// Encrypts short texts with a passphrase. The method is AES-256 in CBC mode, and the key is the SHA-256 digest of the
/// passphrase. Equal texts give equal results. Any thread may call these functions.
class Crypto {
public:
    static QByteArray EncryptAes(const QString& passphrase, const QString& text);

    /// Returns the encrypted text in Base64.
    static QString EncryptAesToString(const QString& passphrase, const QString& text);

    /// Decrypts a text. Throws Exception if it was encrypted with another passphrase. In rare cases, the result is a
    /// meaningless text instead.
    static QString DecryptAes(const QString& passphrase, const QByteArray& cipher);

    /// Decrypts a text in Base64. An empty text stays empty.
    static QString DecryptAesString(const QString& passphrase, const QString& cipher);

    /// Encrypt and decrypt the records of the agency's vocabulary, which the program downloads as a file. The method is
    /// AES-128 in CBC mode, and the key is in deployment.json. DecryptTermData throws Exception if they were encrypted
    /// with another key.
    static QByteArray EncryptTermData(const QByteArray& records);
    static QByteArray DecryptTermData(const QByteArray& cipher);
};

} // namespace Velmora
