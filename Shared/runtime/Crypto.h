#pragma once

#include <QByteArray>
#include <QString>

namespace Velmora {

/// Encrypts short texts under a passphrase: AES-256 in CBC mode, the key being the passphrase's digest. Equal texts
/// give equal results. Any thread may call it.
class Crypto {
public:
    static QByteArray EncryptAes(const QString& passphrase, const QString& text);

    /// In Base64.
    static QString EncryptAesToString(const QString& passphrase, const QString& text);

    /// Throws Exception for bytes that this passphrase did not encrypt. Rarely, such bytes give a senseless text.
    static QString DecryptAes(const QString& passphrase, const QByteArray& cipher);

    /// The empty text stands for itself.
    static QString DecryptAesString(const QString& passphrase, const QString& cipher);

    /// The records of a term-data file: AES-128 in CBC mode, under the deployment's own key. Decrypting throws as
    /// above.
    static QByteArray EncryptTermData(const QByteArray& records);
    static QByteArray DecryptTermData(const QByteArray& cipher);
};

} // namespace Velmora
