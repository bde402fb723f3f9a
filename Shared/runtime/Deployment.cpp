#include "runtime/Deployment.h"

#include "base/HttpClient.h"
#include "base/Json.h"
#include "runtime/Env.h"

#include <QFile>

namespace Velmora {

namespace {

/// Takes the place of the shipped one.
std::optional<Deployment> replacement;

/// Whether deployment.json names no key of its own. Earlier versions came with the second one, whose private half
/// everybody could read. An upgrade keeps a deployment.json that was edited, and with it that key.
bool IsUnusableKey(const QString& key) {
    return key.isEmpty() || key == QStringLiteral("XdfgkJUJZ9dRmQmJandiJTGtUzG8vXLo2SOZkvhbj7I=");
}

/// Visits the members of Addresses and refuses those that would send secrets in the clear.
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
    // Pool threads may be the first to ask: records are encrypted there.
    static const Deployment shipped = ReadFromResources();
    return shipped;
}

void Deployment::SetCurrent(std::optional<Deployment> deployment) {
    replacement = std::move(deployment);
}

} // namespace Velmora
