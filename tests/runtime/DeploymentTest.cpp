#include "runtime/Deployment.h"

#include "runtime/Util.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

/// Tests which key the program trusts. It only installs updates that are signed with this key.
class DeploymentTest : public TestWorld {
protected:
    /// Reads deployment.json, the file with the settings of an installation, as if it contained this key for updates.
    static Deployment ReadSettingsWithUpdateKey(const QString& key) {
        const QString file = Util::GetData("deployment.json");
        const QString text =
            QString(file).replace(R"("UpdatePublicKey": "")", QStringLiteral(R"("UpdatePublicKey": "%1")").arg(key));
        return Deployment::Read(text.toUtf8());
    }
};

TEST_F(DeploymentTest, TheProgramTrustsTheUpdateKeyInTheSettingsOfTheInstallation) {
    // The program only installs updates that are signed with the key that it trusts. Those who publish updates enter
    // their key in the settings.
    const QString keyInSettings = "a2V5";
    EXPECT_EQ(ReadSettingsWithUpdateKey(keyInSettings).keys.UpdatePublicKey, keyInSettings);
}

TEST_F(DeploymentTest, WithoutAKeyInTheSettingsTheProgramTrustsTheUpdateKeyOfThisBuild) {
    // The program only installs updates that are signed with the key that it trusts.
    const QString keyOfThisBuild = ReadSettingsWithUpdateKey("").keys.UpdatePublicKey;
    constexpr int Ed25519KeySize = 32;
    EXPECT_EQ(QByteArray::fromBase64(keyOfThisBuild.toLatin1()).size(), Ed25519KeySize) << "this is no valid key";
}

TEST_F(DeploymentTest, TheKeyOfEarlierVersionsIsNotTrustedBecauseEverybodyKnowsItsPrivateKey) {
    // The settings of an old installation may still contain this key. The program then trusts the key of its build.
    const QString formerKey = "XdfgkJUJZ9dRmQmJandiJTGtUzG8vXLo2SOZkvhbj7I=";
    const QString keyOfThisBuild = ReadSettingsWithUpdateKey("").keys.UpdatePublicKey;
    EXPECT_EQ(ReadSettingsWithUpdateKey(formerKey).keys.UpdatePublicKey, keyOfThisBuild);
}

} // namespace

} // namespace Velmora
