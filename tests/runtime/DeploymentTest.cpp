#include "runtime/Deployment.h"

#include "runtime/Util.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class DeploymentTest : public TestWorld {
protected:
    /// Writes this key into deployment.json, the file with the settings of an installation. Returns the key with which
    /// the program then checks the signatures of updates.
    static QString GetTrustedKey(const QString& keyInFile) {
        const QString file = Util::GetData("deployment.json");
        const QString text = QString(file).replace(R"("UpdatePublicKey": "")",
                                                   QStringLiteral(R"("UpdatePublicKey": "%1")").arg(keyInFile));
        return Deployment::Read(text.toUtf8()).keys.UpdatePublicKey;
    }
};

TEST_F(DeploymentTest, TheProgramTrustsTheUpdateKeyInTheSettingsOfTheInstallation) {
    const QString otherKey = "a2V5";
    EXPECT_EQ(GetTrustedKey(otherKey), otherKey);
}

TEST_F(DeploymentTest, WithoutAKeyInTheSettingsTheProgramTrustsTheUpdateKeyOfThisBuild) {
    constexpr int Ed25519KeySize = 32;
    EXPECT_EQ(QByteArray::fromBase64(GetTrustedKey("").toLatin1()).size(), Ed25519KeySize);
}

TEST_F(DeploymentTest, TheKeyOfEarlierVersionsIsNotTrustedBecauseEverybodyKnowsItsPrivateKey) {
    const QString keyOfThisBuild = GetTrustedKey("");
    const QString formerKey = "XdfgkJUJZ9dRmQmJandiJTGtUzG8vXLo2SOZkvhbj7I=";
    EXPECT_EQ(GetTrustedKey(formerKey), keyOfThisBuild);
}

} // namespace

} // namespace Velmora
