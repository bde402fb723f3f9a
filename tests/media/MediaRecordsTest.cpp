#include "media/GeoLocation.h"
#include "media/VLImage.h"
#include "support/TestWorld.h"

#include <QFile>

namespace Velmora {

namespace {

using MediaRecordsTest = TestWorld;

TEST_F(MediaRecordsTest, APictureIsStoredWithItsLengthAndReadBack) {
    VLImage image;
    BinaryWriter to;
    EXPECT_THROW(image.PersistData(to), RecordException);
    EXPECT_THROW(image.LoadFromFile(GetTempPath("a.jpg")), Exception);
    QFile file(GetTempPath("a.jpg"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("abc") == 3 && file.flush());
    image.LoadFromFile(file.fileName());
    image.PersistData(to);
    EXPECT_EQ(to.Bytes().toHex(), "03000000616263");

    VLImage read;
    BinaryReader truncated(QByteArrayView(to.Bytes()).chopped(1), {});
    EXPECT_THROW(read.UnpersistData(truncated), RecordException);
    BinaryReader whole(to.Bytes(), {});
    read.UnpersistData(whole);
    EXPECT_EQ(read.ImageStream(), QByteArray("abc"));
}

TEST_F(MediaRecordsTest, AGeoLocationKeepsTheDecimalPlacesOfItsCoordinates) {
    const GeoLocation place{{}, Decimal::FromLiteral("1.50"), Decimal::FromLiteral("-2")};
    BinaryWriter to;
    place.PersistData(to);
    EXPECT_EQ(to.Bytes().toHex(), "96000000000000000000000000000200"
                                  "02000000000000000000000000000080");
    GeoLocation read;
    BinaryReader from(to.Bytes(), {});
    EXPECT_TRUE(read.UnpersistData(from));
    EXPECT_EQ(read, place);
}

} // namespace

} // namespace Velmora
