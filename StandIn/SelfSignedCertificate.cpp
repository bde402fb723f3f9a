#include "StandIn/SelfSignedCertificate.h"

#include "StandIn/ServiceTools.h"

#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace Velmora {

namespace {

QByteArray WriteToBytes(const std::function<int(BIO*)>& write) {
    const std::unique_ptr<BIO, decltype(&BIO_free)> memory(BIO_new(BIO_s_mem()), BIO_free);
    if (write(memory.get()) <= 0)
        throw Exception("The stand-in can't make a certificate");
    QByteArray bytes(qsizetype(BIO_ctrl_pending(memory.get())), Qt::Uninitialized);
    BIO_read(memory.get(), bytes.data(), int(bytes.size()));
    return bytes;
}

} // namespace

SelfSignedCertificate::SelfSignedCertificate() {
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_PKEY_Q_keygen(nullptr, nullptr, "EC", "P-256"),
                                                                  EVP_PKEY_free);
    const std::unique_ptr<X509, decltype(&X509_free)> owner(X509_new(), X509_free);
    X509* certificate = owner.get();
    X509_set_version(certificate, X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 24L * 3600);
    X509_set_pubkey(certificate, key.get());
    X509_NAME* name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const uchar*>("Stand-in"), -1, -1, 0);
    X509_set_issuer_name(certificate, name);
    X509_EXTENSION* hosts = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1,DNS:localhost");
    X509_add_ext(certificate, hosts, -1);
    X509_EXTENSION_free(hosts);
    X509_sign(certificate, key.get(), EVP_sha256());

    pem_ = WriteToBytes([&](BIO* to) { return PEM_write_bio_X509(to, certificate); });
    keyPem_ = WriteToBytes([&](BIO* to) {
        return PEM_write_bio_PrivateKey_traditional(to, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
    });
    const QByteArray publicKey = WriteToBytes([&](BIO* to) { return i2d_PUBKEY_bio(to, key.get()); });
    pin_ = QString::fromLatin1(QByteArray::fromHex(Sha256Hex(publicKey)).toBase64());
    if (!file_.open() || file_.write(pem_) < 0 || !file_.flush())
        throw Exception(file_.errorString());
}

} // namespace Velmora
