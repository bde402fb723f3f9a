#include "runtime/Deployment.h"

#include "runtime/Util.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class DeploymentTest : public TestWorld {};

TEST_F(DeploymentTest, UpdatesAreCheckedWithTheKeyOfThisBuildUnlessTheDeploymentHasAnother) {
    const QString file = Util::GetData("deployment.json");
    const auto trustedKey = [&](const QString& namedKey) {
        const QString text = QString(file).replace(R"("UpdatePublicKey": "")",
                                                   QStringLiteral(R"("UpdatePublicKey": "%1")").arg(namedKey));
        return Deployment::Read(text.toUtf8()).keys.UpdatePublicKey;
    };
    const QString keyOfBuild = trustedKey("");
    EXPECT_EQ(QByteArray::fromBase64(keyOfBuild.toLatin1()).size(), 32);
    EXPECT_EQ(trustedKey("a2V5"), "a2V5");
    const QString formerKey = "XdfgkJUJZ9dRmQmJandiJTGtUzG8vXLo2SOZkvhbj7I=";
    EXPECT_EQ(trustedKey(formerKey), keyOfBuild) << "everybody could read its private half";
}

} // namespace

} // namespace Velmora
