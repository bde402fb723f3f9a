#include "store/GuidTools.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

TEST(GuidTools, AGuidIsWrittenAsTextAndReadBack) {
    // In normal Base64, this Guid would contain "+" and "/", which aren't allowed in file names and web addresses.
    const QUuid id(QStringLiteral("{ff00fbef-beff-4f3e-bfbf-00112233aabb}"));
    const QString text = GuidTools::ToBase64(id);
    EXPECT_EQ(text, QStringLiteral("7_sA__--Pk-_vwARIjOquw"));
    EXPECT_EQ(GuidTools::GuidFromBase64(text), id);
    for (const QString& wrong : {QString(), text.left(20), text + "A", QString(text).replace('_', '/')})
        EXPECT_TRUE(GuidTools::GuidFromBase64(wrong).isNull()) << wrong.toStdString();
}

} // namespace

} // namespace Velmora
