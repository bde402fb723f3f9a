#pragma once

#include <QTemporaryFile>

namespace Velmora {

/// A new key, and a certificate for 127.0.0.1 that it signs itself.
class SelfSignedCertificate {
public:
    SelfSignedCertificate();

    const QByteArray& Pem() const { return pem_; }

    const QByteArray& KeyPem() const { return keyPem_; }

    /// The SHA-256 digest of its public key, in Base64.
    const QString& Pin() const { return pin_; }

    /// A file with Pem, for a client to trust.
    QString Path() const { return file_.fileName(); }

private:
    QByteArray pem_, keyPem_;
    QString pin_;
    QTemporaryFile file_;
};

} // namespace Velmora
