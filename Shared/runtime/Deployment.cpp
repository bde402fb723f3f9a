#include "runtime/Deployment.h"

#include "base/HttpClient.h"
#include "base/Json.h"
#include "runtime/Env.h"

#include <QFile>

namespace Velmora {

namespace {

/// The addresses and keys that a test uses instead of those in deployment.json.
std::optional<Deployment> replacement;

/// True if deployment.json contains no key that can be trusted. Earlier versions came with the public key below, but
/// everybody could read its private key. If a user has edited deployment.json, upgrades don't replace the file, so it
/// may still contain that key.
bool IsUnusableKey(const QString& key) {
    return key.isEmpty() || key == QStringLiteral("XdfgkJUJZ9dRmQmJandiJTGtUzG8vXLo2SOZkvhbj7I=");
}

/// Throws Exception if a member of Addresses isn't secure, because the program would send secrets to it without
/// encryption. Skips two members that aren't complete addresses: MapFIRBRIEF is relative to another one, and
/// MapKRTAUTHPTRN is a regular expression.
struct AddressChecker {
    AddressChecker& operator()(const char* name, const QString& address) {
        const bool isBase = qstrcmp(name, "MapFIRBRIEF") != 0 && qstrcmp(name, "MapKRTAUTHPTRN") != 0;
        if (isBase && !IsSecureAddress(QUrl(address)))
            throw Exception(QStringLiteral("The deployment's address %1 is not a secure one: \"%2\"")
                                .arg(QString::fromLatin1(name), address));
        return *this;
    }
};

} // namespace

Deployment Deployment::Read(QByteArrayView json) {
    auto deployment = Json::Read<Deployment>(json);
    AddressChecker check;
    deployment.addresses.Fields(check);
    if (QString& key = deployment.keys.UpdatePublicKey; IsUnusableKey(key))
        key = QStringLiteral(VELMORA_UPDATE_KEY);
    return deployment;
}

static Deployment ReadFromResources() {
    QFile file(Env::GetResourcePath(QStringLiteral("deployment.json")));
    if (!file.open(QIODevice::ReadOnly))
        throw Exception(QStringLiteral("%1: %2").arg(file.fileName(), file.errorString()));
    return Deployment::Read(file.readAll());
}

const Deployment& Deployment::Current() {
    if (replacement)
        return *replacement;
    // Initialise a static variable, because this is thread-safe: pool threads encrypt records, and may be the first to
    // call this function.
    static const Deployment shipped = ReadFromResources();
    return shipped;
}

void Deployment::SetCurrent(std::optional<Deployment> deployment) {
    replacement = std::move(deployment);
}

} // namespace Velmora
