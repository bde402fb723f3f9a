#include "runtime/Deployment.h"

#include "runtime/Util.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class DeploymentTest : public TestWorld {};

TEST_F(DeploymentTest, UpdatesAreCheckedWithTheKeyOfThisBuildUnlessTheDeploymentHasAnother) {
    const QString file = Util::GetData("deployment.json");
    const auto readWithKey = [&](const QString& key) {
        const QString text =
            QString(file).replace(R"("UpdatePublicKey": "")", QStringLiteral(R"("UpdatePublicKey": "%1")").arg(key));
        return Deployment::Read(text.toUtf8()).keys.UpdatePublicKey;
    };
    const QString keyOfBuild = readWithKey("");
    constexpr int Ed25519KeySize = 32;
    EXPECT_EQ(QByteArray::fromBase64(keyOfBuild.toLatin1()).size(), Ed25519KeySize);
    EXPECT_EQ(readWithKey("a2V5"), "a2V5");
    const QString formerKey = "XdfgkJUJZ9dRmQmJandiJTGtUzG8vXLo2SOZkvhbj7I=";
    EXPECT_EQ(readWithKey(formerKey), keyOfBuild) << "The former key is trusted, although its private key was public";
}

} // namespace

} // namespace Velmora
