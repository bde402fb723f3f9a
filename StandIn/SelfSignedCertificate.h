#pragma once

#include <QTemporaryFile>

namespace Velmora {

/// A new key, and a self-signed certificate for 127.0.0.1.
class SelfSignedCertificate {
public:
    SelfSignedCertificate();

    const QByteArray& Pem() const { return pem_; }

    const QByteArray& KeyPem() const { return keyPem_; }

    /// The SHA-256 digest of the public key, in Base64.
    const QString& Pin() const { return pin_; }

    /// The path of a file that contains Pem(). Clients can add it to the certificates that they trust.
    QString Path() const { return file_.fileName(); }

private:
    QByteArray pem_, keyPem_;
    QString pin_;
    QTemporaryFile file_;
};

} // namespace Velmora
