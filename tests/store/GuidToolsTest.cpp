#include "store/GuidTools.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

TEST(GuidTools, AGuidBecomesATextThatIsAllowedInFileNamesAndWebAddresses) {
    // In normal Base64, this Guid would contain "+" and "/".
    const QUuid id(QStringLiteral("{ff00fbef-beff-4f3e-bfbf-00112233aabb}"));
    EXPECT_EQ(GuidTools::ToBase64(id), QStringLiteral("7_sA__--Pk-_vwARIjOquw"));
    EXPECT_EQ(GuidTools::GuidFromBase64("7_sA__--Pk-_vwARIjOquw"), id);
}

TEST(GuidTools, ATextThatIsNoGuidIsReadAsAnEmptyOne) {
    // These texts are empty, too short, too long, and with a character that is only used in normal Base64.
    const QString text = GuidTools::ToBase64(QUuid::createUuid());
    for (const QString& wrong : {QString(), text.left(20), text + "A", "/" + text.sliced(1)})
        EXPECT_TRUE(GuidTools::GuidFromBase64(wrong).isNull()) << wrong.toStdString();
}

} // namespace

} // namespace Velmora
